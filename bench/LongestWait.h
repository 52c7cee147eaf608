#pragma once

#include <algorithm>
#include <chrono>
#include <ctime>

// How long something that wants to run each millisecond has had to wait at most: by the clock, and by what
// its thread has computed meanwhile, which no other program's work makes longer.
class LongestWait {
    using Clock = std::chrono::steady_clock;

public:
    void begin() {
        _last = Clock::now();
        _lastComputed = computed();
    }
    void note() {
        _wait = std::max(_wait, Clock::now() - _last);
        _work = std::max(_work, computed() - _lastComputed);
        begin();
    }
    double waitMs() const { return std::chrono::duration<double, std::milli>(_wait).count(); }
    double workMs() const { return 1000 * _work; }

private:
    static double computed() {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
    }

    Clock::time_point _last = Clock::now();
    double _lastComputed = computed();
    Clock::duration _wait{};
    double _work = 0;
};
