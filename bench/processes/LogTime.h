#pragma once

#include <chrono>
#include <cstdio>
#include <ctime>
#include <string>

#include "support/Installation.h"

// Times that stand in the client's logs, to be compared with the clock: both in milliseconds of the day.

// Of the line in which that place of a log is.
inline double timeOfLine(const std::string& log, std::size_t place) {
    int hour = 0, minute = 0;
    double second = 0;
    const auto line = log.rfind("\n[ ", place);
    if (line != std::string::npos) {
        std::sscanf(log.c_str() + line + 1, "[ %*s %d:%d:%lf", &hour, &minute, &second);
    }
    return (hour * 60 + minute) * 60'000.0 + second * 1000;
}

// The first line with this text after that place in a program's log; waits for it.
inline double timeOfLine(const Installation& client, const char* program, const char* suffix,
                         std::size_t from, const char* text) {
    std::string log;
    std::size_t found = 0;
    Installation::waitFor([&] {
        log = client.log(program, suffix);
        return (found = log.find(text, from)) != std::string::npos;
    });
    return timeOfLine(log, found);
}

inline double timeOfDay() {
    const auto sinceEpoch = std::chrono::system_clock::now().time_since_epoch();
    const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(sinceEpoch);
    const std::time_t time = seconds.count();
    std::tm day{};
    localtime_r(&time, &day);
    return ((day.tm_hour * 60 + day.tm_min) * 60 + day.tm_sec) * 1000.0 +
           std::chrono::duration<double, std::milli>(sinceEpoch - seconds).count();
}
