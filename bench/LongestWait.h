#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <ctime>
#include <memory>
#include <thread>

#include "common/tasks/ITaskScheduler.h"

// Measures the longest time that a task waits which wants to run each millisecond: by the clock, and by the
// processor time of its thread. Other programs don't change the processor time.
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

// A task that wants to run on the main thread each millisecond, like the work of a session. For comparison,
// the same task runs on an idle thread, which shows the delays of the computer itself.
class OtherWork {
public:
    explicit OtherWork(common::ITaskScheduler& scheduler) : _queue(scheduler.createTaskQueue("Other work")) {
        _queue->push(
            [this](bool& runAgain, std::uint32_t) {
                mainThread.note();
                runAgain = true;
            },
            1);
    }
    ~OtherWork() {
        _isOver = true;
        _thread.join();
        _queue->finish([] {}, true);
    }

    void report(benchmark::State& state) const {
        state.counters["longest_work_ms"] = mainThread.workMs();
        state.counters["longest_wait_ms"] = mainThread.waitMs();
        state.counters["bare_thread_wait_ms"] = _bareThreadMs.load();
    }

    LongestWait mainThread;

private:
    const std::unique_ptr<common::ITaskQueue> _queue;
    std::atomic<bool> _isOver = false;
    std::atomic<double> _bareThreadMs = 0;
    std::thread _thread{[this] {
        for (LongestWait wait; !_isOver; std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
            wait.note();
            _bareThreadMs = wait.waitMs();
        }
    }};
};
