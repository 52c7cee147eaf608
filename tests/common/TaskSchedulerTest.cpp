#include "common/tasks/TaskScheduler.h"

#include <atomic>
#include <catch2/catch.hpp>
#include <chrono>
#include <cstdlib>
#include <numeric>
#include <string>
#include <thread>
#include <vector>

#include "common/logging/Logger.h"
#include "support/LogLines.h"

using namespace std::chrono_literals;
using common::ITaskQueue;
using Clock = std::chrono::steady_clock;
using Priority = ITaskQueue::TaskPriority;

namespace {

constexpr auto period = 10ms;

// The loop is the test's own.
struct Scheduler final : common::TaskScheduler {
    Scheduler() : TaskScheduler(std::make_unique<common::Logger>("TaskScheduler"), period) {}

    int run() override { return 0; }
    void stop() override { ++stops; }
    common::IMainLoop& mainLoop() override { std::abort(); }
    void onNextTime(Time) override {}

    void runTasks(int count) {
        for (int i = 0; i < count; ++i) TaskScheduler::runTasks({}, false);
    }

    std::atomic<int> stops = 0;
};

struct Fixture {
    // Notes its name when it runs.
    ITaskQueue::Task task(std::string name) {
        return [this, name] { ran.push_back(name); };
    }

    std::vector<std::string> ran;
    const std::shared_ptr<Scheduler> scheduler = std::make_shared<Scheduler>();
    // Keeps the scheduler from stopping.
    const std::unique_ptr<ITaskQueue> other = scheduler->createTaskQueue("Other");
    std::unique_ptr<ITaskQueue> queue = scheduler->createTaskQueue("Queue");
};

using Names = std::vector<std::string>;

} // namespace

TEST_CASE_METHOD(Fixture, "due tasks run one at a time, the most urgent first and else as they came") {
    queue->push(task("a"));
    other->push(task("b"));
    queue->push(task("c"), Priority::Highest);
    queue->push(task("d"), Priority::High);
    queue->push(task("e"), Priority::High);
    queue->push(task("later"), 3'600'000, Priority::Highest);

    scheduler->runTasks(1);
    CHECK(ran == Names{"c"});
    scheduler->runTasks(10);
    CHECK(ran == Names{"c", "d", "e", "a", "b"});
    CHECK(scheduler->taskCount() == 1);
}

TEST_CASE_METHOD(Fixture, "a delayed task waits, and waits again each time that it wants to run again") {
    std::vector<std::uint32_t> ids;
    std::vector<Clock::time_point> times{Clock::now()};
    const auto id = queue->push(
        [&](bool& runAgain, std::uint32_t id) {
            ids.push_back(id);
            times.push_back(Clock::now());
            runAgain = ids.size() < 3;
        },
        50);
    scheduler->runWhile([&] { return queue->hasTasks(); });

    CHECK(ids == std::vector{id, id, id});
    for (std::size_t i = 1; i < times.size(); ++i) CHECK(times[i] - times[i - 1] >= 49ms);
}

TEST_CASE_METHOD(Fixture, "what repeats in whole seconds draws near to the clock's") {
    std::vector<Clock::time_point> times;
    queue->push(
        [&](bool& runAgain, std::uint32_t) {
            times.push_back(Clock::now());
            runAgain = times.size() < 2;
        },
        1000);
    scheduler->runWhile([&] { return queue->hasTasks(); });

    const auto pastSecond = [](Clock::time_point time) { return time.time_since_epoch() % 1s; };
    CHECK(times[1] - times[0] >= 899ms);
    // It may be late, like everything on a busy machine, but not by this plan.
    const auto planned = times[0] + 1s - std::min<Clock::duration>(pastSecond(times[0]), 100ms);
    CHECK(times[1] - planned > -2ms);
    CHECK(times[1] - planned < 90ms);
}

TEST_CASE_METHOD(Fixture, "an urgent task that always runs again leaves room for the others") {
    queue->push(
        [&](bool& runAgain, std::uint32_t) {
            ran.push_back("poll");
            runAgain = true;
        },
        Priority::Highest);
    queue->push(task("a"));
    queue->push(task("b"));
    scheduler->runTasks(4);
    CHECK(ran == Names{"poll", "a", "poll", "b"});
}

TEST_CASE_METHOD(Fixture, "a queue that goes first runs all that is left in it, without waiting") {
    constexpr int count = 500;
    for (int i = 0; i < count; ++i) queue->push(task("left"), 3'600'000);
    const auto start = Clock::now();
    queue.reset();
    CHECK(ran.size() == count);
    // A pause of one period after each would take five seconds.
    CHECK(Clock::now() - start < 2s);
    CHECK(scheduler->stops == 0);
}

TEST_CASE_METHOD(Fixture,
                 "a finishing queue runs or drops its tasks, then the final one, and takes no more") {
    const bool drop = GENERATE(false, true);
    queue->push([&](bool& runAgain, std::uint32_t) {
        ran.push_back("repeating");
        runAgain = true;
    });
    queue->push(task("delayed"), 3'600'000);
    std::uint32_t pushedWhileFinishing = 0;
    queue->finish(
        [&] {
            ran.push_back("final");
            pushedWhileFinishing = queue->push(task("late"));
        },
        drop);

    CHECK(ran == (drop ? Names{"final"} : Names{"repeating", "delayed", "final"}));
    CHECK(pushedWhileFinishing == ITaskQueue::Refused);
    CHECK(queue->push(task("late")) == ITaskQueue::Refused);
    CHECK_FALSE(queue->hasTasks());
}

TEST_CASE_METHOD(Fixture, "the scheduler stops once, with its last queue") {
    queue->finish(task("final"), true);
    queue.reset();
    CHECK(scheduler->stops == 0);
    other->finish(task("final"), true);
    CHECK(scheduler->stops == 1);
    other->finish(task("final"), true);
    CHECK(scheduler->stops == 1);
}

TEST_CASE("a queue that outlives its scheduler accepts nothing") {
    auto scheduler = std::make_shared<Scheduler>();
    const auto queue = scheduler->createTaskQueue("Queue");
    bool ran = false;
    // What the task holds goes with it, and may use queues as it does.
    const std::shared_ptr<int> held(new int, [&](int* value) {
        delete value;
        CHECK(queue->push([] {}) == ITaskQueue::Refused);
    });
    queue->push([&ran, held] { ran = true; });
    scheduler.reset();

    CHECK(queue->push([&] { ran = true; }) == ITaskQueue::Refused);
    CHECK_FALSE(queue->hasTasks());
    CHECK_FALSE(ran);
}

TEST_CASE_METHOD(Fixture, "a push that was not expected is reported and accepted") {
    const LogLines log;
    queue->push(task("a"));
    CHECK(log.find("unexpected task push").empty());
    queue->assertOnNextPush();
    queue->push(task("b"));
    CHECK(log.find("!_debugAssertOnNextPush").size() == 1);
    scheduler->runTasks(2);
    CHECK(ran == Names{"a", "b"});
}

TEST_CASE_METHOD(Fixture, "tasks from many threads all run, each thread's in their order") {
    constexpr int threads = 4, tasks = 2000;
    std::vector<int> next(threads);
    std::vector<std::thread> pushing;
    for (int thread = 0; thread < threads; ++thread) {
        pushing.emplace_back([&, thread] {
            const auto own = scheduler->createTaskQueue("Thread");
            for (int i = 0; i < tasks; ++i) {
                own->push([&, thread, i] {
                    if (next[thread] == i) ++next[thread];
                });
            }
            while (own->hasTasks()) std::this_thread::sleep_for(1ms);
        });
    }
    const auto done = [&] { return std::accumulate(next.begin(), next.end(), 0) == threads * tasks; };
    const auto deadline = Clock::now() + 60s;
    scheduler->runWhile([&] { return !done() && Clock::now() < deadline; });
    for (auto& thread : pushing) thread.join();
    CHECK(done());
}
