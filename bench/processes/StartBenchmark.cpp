// A main process as the process checker starts it: how soon its main loop runs.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <csignal>

#include "LogTime.h"
#include "support/ServerProcess.h"

namespace {

constexpr auto mainProcess = "VeyradeskService.exe";

// From the start of the process to the first task of its loop, which opens the link to the service. The
// counters say when the earlier stages were reached: the first line of the client's own code, and the end of
// the parameters' set-up.
void start(benchmark::State& state) {
    const Installation client;
    trustAuthority();
    double longest = 0, ownCode = 0, parameters = 0;
    for (auto _ : state) {
        const auto from = client.log(mainProcess).size();
        const double begin = timeOfDay();
        const auto after = [&](const char* text) {
            return timeOfLine(client, mainProcess, "", from, text) - begin;
        };
        const auto id = client.start(mainProcess, {"-RegisteredProcess", "-BaseUrl", "https://127.0.0.1:9"});
        const double loop = after("start, url");
        longest = std::max(longest, loop);
        ownCode += after("Params:");
        parameters += after("application installation id");
        state.SetIterationTime(loop / 1000);
        kill(static_cast<pid_t>(id), SIGTERM);
        client.waitForExit(id);
    }
    state.counters["longest_ms"] = longest;
    state.counters["own_code_ms"] = benchmark::Counter(ownCode, benchmark::Counter::kAvgIterations);
    state.counters["parameters_ms"] = benchmark::Counter(parameters, benchmark::Counter::kAvgIterations);
}
BENCHMARK(start)->Iterations(20)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
