#pragma once

#include <fstream>
#include <string>

// Of this process, in MB: "VmRSS" for now, "VmHWM" for the most.
inline double memory(const std::string& name) {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        double kilobytes = 0;
        if (word == name + ":" && status >> kilobytes) return kilobytes / 1024;
    }
    return 0;
}
