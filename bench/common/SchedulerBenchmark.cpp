// Measures the main loop: how quickly it runs ready tasks and notices a task from another thread, and what it
// costs while it only polls.

#include <benchmark/benchmark.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <atomic>
#include <ctime>
#include <future>
#include <thread>

#include "common/logging/Logger.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "support/TestMachine.h"

using namespace std::chrono_literals;

namespace {

struct Process {
    const TestMachine machine;
    const std::shared_ptr<common::TaskSchedulerWin> scheduler =
        common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"), 10ms);
    const std::unique_ptr<common::ITaskQueue> queue = scheduler->createTaskQueue("Queue");
};

void readyTasks(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        const Process process;
        std::int64_t left = state.range(0);
        state.ResumeTiming();
        for (std::int64_t i = 0; i < state.range(0); ++i) {
            process.queue->push([&] {
                if (--left == 0) process.scheduler->stop();
            });
        }
        process.scheduler->run();
        state.PauseTiming();
        if (left != 0) state.SkipWithError("tasks were left");
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(readyTasks)->Arg(10'000)->Unit(benchmark::kMillisecond);

// The time from a push on another thread until the task runs. The loop has no other work.
void pushFromAnotherThread(benchmark::State& state) {
    const Process process;
    std::thread pushing([&] {
        for (auto _ : state) {
            // After this time, the loop waits again.
            state.PauseTiming();
            std::this_thread::sleep_for(300us);
            state.ResumeTiming();
            std::promise<void> ran;
            process.queue->push([&] { ran.set_value(); });
            ran.get_future().wait();
        }
        process.scheduler->stop();
    });
    process.scheduler->run();
    pushing.join();
}
BENCHMARK(pushFromAnotherThread)->Unit(benchmark::kMicrosecond)->UseRealTime();

// The same with two bare descriptors.
void bareThereAndBack(benchmark::State& state) {
    const int there = eventfd(0, 0), back = eventfd(0, 0);
    std::atomic<bool> isOver = false;
    std::thread answering([&] {
        for (eventfd_t count = 0; eventfd_read(there, &count) == 0 && !isOver;) eventfd_write(back, 1);
    });
    for (auto _ : state) {
        state.PauseTiming();
        std::this_thread::sleep_for(300us);
        state.ResumeTiming();
        eventfd_write(there, 1);
        eventfd_t count = 0;
        eventfd_read(back, &count);
    }
    isOver = true;
    eventfd_write(there, 1);
    answering.join();
    close(there);
    close(back);
}
BENCHMARK(bareThereAndBack)->Unit(benchmark::kMicrosecond)->UseRealTime();

// The share of a core that the process needs with a few tasks that always want to run again.
void idleWithPollTasks(benchmark::State& state) {
    const auto cpuSeconds = [] { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; };
    constexpr auto duration = 3s;
    std::int64_t polls = 0;
    double used = 0;
    for (auto _ : state) {
        const Process process;
        for (std::int64_t i = 0; i < state.range(0); ++i) {
            process.queue->push([&](bool& runAgain, std::uint32_t) {
                ++polls;
                runAgain = true;
            });
        }
        process.queue->push([&] { process.scheduler->stop(); }, std::chrono::milliseconds(duration).count());
        const double before = cpuSeconds();
        process.scheduler->run();
        used += cpuSeconds() - before;
    }
    const auto seconds = static_cast<double>(state.iterations() * duration.count());
    state.counters["core_percent"] = 100 * used / seconds;
    state.counters["polls_per_second"] = static_cast<double>(polls) / seconds;
}
BENCHMARK(idleWithPollTasks)->Arg(0)->Arg(1)->Arg(3)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
