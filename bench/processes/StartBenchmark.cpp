// How soon the client is there: a main process as the process checker starts it, beside a bare program with
// the same libraries, and the whole family up to its linked user interface.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <csignal>
#include <vector>

#include "BareProgram.h"
#include "LogTime.h"
#include "support/ServerProcess.h"

namespace {

constexpr auto mainProcess = "VeyradeskService.exe";
constexpr auto processChecker = "VeyradeskProcessChecker.exe";

double median(std::vector<double> values) {
    std::sort(values.begin(), values.end());
    return values.empty() ? 0 : values[values.size() / 2];
}

// From the start of the process to the first task of its loop, which opens the link to the service. All times
// are medians in milliseconds. The counters say when the earlier stages were reached, and what the bare
// program took in between.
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

// From the first line of the process checker to its link with the user interface.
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
