#pragma once

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// The resources of a running process, as Linux counts them. Without a process id, those of this process.

// A number from the process's file "status".
inline double statusOf(unsigned process, const std::string& name) {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    for (std::string word; status >> word;) {
        double number = 0;
        if (word == name + ":" && status >> number) return number;
    }
    return 0;
}

// In MB. "VmRSS" is the present memory, and "VmHWM" the largest so far.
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
