#include <benchmark/benchmark.h>

#include "Crowd.h"
#include "support/TestMachine.h"
#include "system/SessionProcesses.h"

namespace {

// How long it takes to find one of the client's processes by name, and how long to see that there is none.
void findProcess(benchmark::State& state, const wchar_t* name, bool exists) {
    const Crowd crowd(static_cast<std::size_t>(state.range(0)));
    const TestMachine machine;
    common::wts::StartedProcess started;
    if (!common::wts::RunProcess(L"/bin/sleep 1000", started)) state.SkipWithError("no process started");

    for (auto _ : state) {
        const auto found = common::wts::FindProcessByName(name);
        if (found != (exists ? started.processId : common::wts::noProcess))
            state.SkipWithError("wrong process");
    }
    common::wts::KillProcessAsync(started.processId);
}

BENCHMARK_CAPTURE(findProcess, found, L"sleep", true)->Arg(0)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(findProcess, missing, L"VeyradeskService.exe", false)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond);

} // namespace
