#pragma once

#include <cstdio>
#include <sstream>
#include <string>
#include <vector>

// Reads from the output of the servers how long the client took to answer each line of the chat, in
// milliseconds. The client answers commands such as "/diag help" on its main thread, so the times show how
// busy that thread is.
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
