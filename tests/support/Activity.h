#pragma once

#include <chrono>
#include <map>
#include <set>
#include <string>

// What the client's processes on this machine do in a while in which nothing happens to them.
struct Activity {
    struct Share {
        // How often it has woken up in a second.
        double wakeUps = 0;
        // How much of one core it has taken.
        double corePercent = 0;
    };
    // By program, process and thread; only those that woke up.
    std::map<std::string, Share> threads;

    // Of all threads, or of a program's.
    Share total(const std::string& program = {}) const;
    // A line for each thread.
    std::string description() const;
};

// Also of other programs that the test has started on the machine, by their names.
Activity watchActivity(std::chrono::seconds duration, const std::set<std::string>& others = {});
