// Measures how soon the process checker replaces a main process that has died. It runs as a Windows service
// of a separate installation, which is removed again.

#include <benchmark/benchmark.h>

#include <chrono>
#include <csignal>
#include <thread>

#include "LogTime.h"

using namespace std::chrono_literals;

namespace {

constexpr auto processChecker = "VeyradeskProcessChecker.exe";
constexpr auto mainProcess = "VeyradeskService.exe";

struct Family : Installation {
    Family() {
        start(mainProcess, {"-regsvc"});
        waitForProcess("VeyradeskUi.exe");
    }
};

// The time from the death of the main process to the first log line of the next one. The counters have the
// longest time, and the longest time of the start alone.
void successor(benchmark::State& state) {
    const Family client;
    double longestStart = 0, longest = 0;
    // The process checker makes longer and longer pauses when a process dies often. Wait for their end.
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

} // namespace
