#pragma once

#include <chrono>
#include <map>
#include <string>

// What the client's processes on this machine do in a while in which nothing happens to them.
struct Activity {
    // How often each thread has woken up in a second, by program, process and thread.
    std::map<std::string, double> wakeUps;
    // How much of one core all have taken, in percent.
    double corePercent = 0;

    double total() const;
    // The threads that woke up, the busiest first, a line each.
    std::string description() const;
};

Activity watchActivity(std::chrono::seconds duration);
