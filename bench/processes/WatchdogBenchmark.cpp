// The process checker as the client's service: how soon a main process that has died has a successor, and
// what the watch costs while nothing happens. An installation of its own is started and removed again.

#include <benchmark/benchmark.h>

#include <chrono>
#include <csignal>
#include <ctime>
#include <fstream>
#include <thread>

#include "LogTime.h"

using namespace std::chrono_literals;

namespace {

constexpr auto processChecker = "VeyradeskProcessChecker.exe";
constexpr auto mainProcess = "VeyradeskService.exe";

struct Family : Installation {
    Family() {
        std::ofstream(folder() / "params.json") << R"({"BaseUrl":"https://127.0.0.1:9"})";
        start(mainProcess, {"-regsvc"});
        waitForProcess("VeyradeskUi.exe");
    }
};

// From the death of the main process to the first log line of the next. The process checker looks once a
// second, so this may take 1000 ms and what the start itself needs, which is the counter "start".
void successor(benchmark::State& state) {
    const Family client;
    double longestStart = 0, longest = 0;
    // The pauses that hold back the next starts of a process that dies too often.
    auto held = 1s, next = 2s;
    for (auto _ : state) {
        const auto main = client.waitForProcess(mainProcess);
        std::this_thread::sleep_for(held + 200ms);
        held = std::exchange(next, held + next);
        const auto mainLog = client.log(mainProcess, "srv").size();
        const auto checkerLog = client.log(processChecker, "srv").size();
        const double death = timeOfDay();
        kill(static_cast<pid_t>(main), SIGKILL);
        const double noticed =
            timeOfLine(client, processChecker, "srv", checkerLog, "Application suddenly stopped.");
        const double firstLine = timeOfLine(client, mainProcess, "srv", mainLog, "Params:");
        longestStart = std::max(longestStart, firstLine - noticed);
        longest = std::max(longest, firstLine - death);
        state.SetIterationTime((firstLine - death) / 1000);
    }
    state.counters["longest_ms"] = longest;
    state.counters["longest_start_ms"] = longestStart;
}
BENCHMARK(successor)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);

// The share of one core that the process checker takes.
void idle(benchmark::State& state) {
    const Family client;
    std::this_thread::sleep_for(3s);
    clockid_t clock{};
    clock_getcpuclockid(static_cast<pid_t>(client.waitForProcess(processChecker)), &clock);
    const auto used = [&] {
        timespec time{};
        clock_gettime(clock, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
    };
    for (auto _ : state) {
        const double before = used();
        std::this_thread::sleep_for(10s);
        state.counters["core_percent"] = 10 * (used() - before);
    }
}
BENCHMARK(idle)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
