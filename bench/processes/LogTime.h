#pragma once

#include <chrono>
#include <cstdio>
#include <ctime>
#include <string>

#include "support/Installation.h"

// Reads times from the client's logs. All times here are in milliseconds since midnight.

// The time of the line at this place of a log.
inline double timeOfLine(const std::string& log, std::size_t place) {
    int hour = 0, minute = 0;
    double second = 0;
    const auto line = log.rfind("\n[ ", place);
    if (line != std::string::npos) {
        std::sscanf(log.c_str() + line + 1, "[ %*s %d:%d:%lf", &hour, &minute, &second);
    }
    return (hour * 60 + minute) * 60'000.0 + second * 1000;
}

// Waits for a line with this text after the place `from` in a program's log, and returns its time.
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
