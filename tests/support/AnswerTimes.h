#pragma once

#include <cstdio>
#include <sstream>
#include <string>
#include <vector>

// How long the client took to answer each line of the chat, in milliseconds, as the stand-in's output has it.
// It answers commands such as "/diag help" from its main thread, on which everything else waits, too.
inline std::vector<double> answerTimes(const std::string& output) {
    std::vector<double> times;
    double asked = -1;
    std::istringstream lines(output);
    for (std::string line; std::getline(lines, line);) {
        int hours = 0, minutes = 0;
        double seconds = 0;
        if (std::sscanf(line.c_str(), "%d:%d:%lf", &hours, &minutes, &seconds) != 3) continue;
        const double time = ((hours * 60 + minutes) * 60 + seconds) * 1000;
        if (line.find(" chat ") != std::string::npos && asked < 0) asked = time;
        if (line.find(" ChatMessage ") == std::string::npos || asked < 0) continue;
        times.push_back(time - asked);
        asked = -1;
    }
    return times;
}
