#pragma once

#include <cstdint>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// Figures of a running process, as the system counts them.

// A number of "status", such as "VmRSS" in kB.
inline std::int64_t statusOf(const std::filesystem::path& process, const std::string& name) {
    std::ifstream status(process / "status");
    for (std::string word; status >> word;) {
        std::int64_t number = 0;
        if (word == name + ":" && status >> number) return number;
    }
    return 0;
}

inline std::filesystem::path folderOf(unsigned process) {
    return "/proc/" + std::to_string(process);
}

inline std::int64_t wakeUps(unsigned process) {
    std::int64_t sum = 0;
    for (const auto& thread : std::filesystem::directory_iterator(folderOf(process) / "task"))
        sum += statusOf(thread.path(), "voluntary_ctxt_switches");
    return sum;
}

inline double processorTime(unsigned process) {
    clockid_t clock{};
    timespec time{};
    clock_getcpuclockid(static_cast<pid_t>(process), &clock);
    clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

struct Belongings {
    double megabytes;
    std::int64_t threads;
    std::int64_t files;
};

inline Belongings belongingsOf(unsigned process) {
    const auto folder = folderOf(process);
    const std::filesystem::directory_iterator files(folder / "fd");
    return {static_cast<double>(statusOf(folder, "VmRSS")) / 1024, statusOf(folder, "Threads"),
            std::distance(begin(files), end(files))};
}
