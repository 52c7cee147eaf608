// Measures the client's start: the main process, compared with a bare program that uses the same libraries,
// and all processes until the windows are linked.

#include <benchmark/benchmark.h>

#include <csignal>
#include <vector>

#include "BareProgram.h"
#include "LogTime.h"
#include "bench/Median.h"
#include "support/ServerProcess.h"

namespace {

constexpr auto mainProcess = "VeyradeskService.exe";
constexpr auto processChecker = "VeyradeskProcessChecker.exe";

// The time from the start of the process to the first task of its loop, which opens the link to the servers.
// All times are medians in milliseconds. The counters show when the earlier stages were reached, and the time
// of the bare program.
void start(benchmark::State& state) {
    const Installation client;
    trustAuthority();
    std::vector<double> loop, ownCode, parameters, bare;
    for (auto _ : state) {
        bare.push_back(BareProgram().millisecondsToLoop());
        const auto from = client.log(mainProcess).size();
        const double begin = timeOfDay();
        const auto after = [&](const char* text) {
            return timeOfLine(client, mainProcess, "", from, text) - begin;
        };
        const auto id = client.start(mainProcess, {"-RegisteredProcess", "-BaseUrl", "https://127.0.0.1:9"});
        loop.push_back(after("start, url"));
        ownCode.push_back(after("Params:"));
        parameters.push_back(after("application installation id"));
        state.SetIterationTime(loop.back() / 1000);
        kill(static_cast<pid_t>(id), SIGTERM);
        client.waitForExit(id);
    }
    state.counters["median_ms"] = median(loop);
    state.counters["own_code_ms"] = median(ownCode);
    state.counters["parameters_ms"] = median(parameters);
    state.counters["bare_ms"] = median(bare);
    state.counters["times_bare"] = median(loop) / median(bare);
}
BENCHMARK(start)->Iterations(21)->UseManualTime()->Unit(benchmark::kMillisecond);

// The time from the first log line of the process checker to its link with the windows.
void family(benchmark::State& state) {
    std::vector<double> linked;
    for (auto _ : state) {
        const Installation client;
        client.start(mainProcess);
        const double end = timeOfLine(client, processChecker, "", 0, "onIpcClientConnected:AttendedUi");
        linked.push_back(end - timeOfLine(client, processChecker, "", 0, " - "));
        state.SetIterationTime(linked.back() / 1000);
    }
    state.counters["median_ms"] = median(linked);
}
BENCHMARK(family)->Iterations(9)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
