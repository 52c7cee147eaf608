#pragma once

#include <chrono>
#include <map>
#include <set>
#include <string>

// Measures the client's processes on this machine while nothing happens.
struct Activity {
    struct Share {
        // How often a thread wakes up in a second.
        double wakeUps = 0;
        // The share of a core that it needs.
        double corePercent = 0;
    };
    // By program, process and thread. Threads that never woke up are left out.
    std::map<std::string, Share> threads;

    // Of all threads, or of those of one program.
    Share total(const std::string& program = {}) const;
    // A line for each thread.
    std::string description() const;
};

// `others` are the names of further programs that the test has started.
Activity watchActivity(std::chrono::seconds duration, const std::set<std::string>& others = {});
