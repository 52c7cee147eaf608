#pragma once

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// Figures of a running process, as the system counts them: of this one, or of another.

// A number of its "status".
inline double statusOf(unsigned process, const std::string& name) {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    for (std::string word; status >> word;) {
        double number = 0;
        if (word == name + ":" && status >> number) return number;
    }
    return 0;
}

// In MB: "VmRSS" for now, "VmHWM" for the most.
inline double memory(const std::string& name, unsigned process = static_cast<unsigned>(getpid())) {
    return statusOf(process, name) / 1024;
}

struct Belongings {
    double megabytes;
    double threads;
    double files;
};

inline Belongings belongingsOf(unsigned process = static_cast<unsigned>(getpid())) {
    const std::filesystem::directory_iterator files("/proc/" + std::to_string(process) + "/fd");
    return {memory("VmRSS", process), statusOf(process, "Threads"),
            static_cast<double>(std::distance(begin(files), end(files)))};
}
