// Measures a client while nothing happens: all its processes, with a link to the servers and open windows.
// Compares it with a program that only waits.

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "BareProgram.h"
#include "Rest.h"
#include "TestedClient.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/StandIn.h"

using namespace std::chrono_literals;

namespace {

void watch(benchmark::State& state, bool isHelped) {
    const StandIn backend;
    const Installation client;
    chooseClient(client, state.range());
    client.install(built("bin/VeyradeskUi.exe"), "VeyradeskUi.exe");
    const MachineScreen screen;
    trustAuthority();
    backend.tell("open 123456");
    backend.download("/downloadApplet?pin=123456", client.folder() / "params.json");
    client.start("VeyradeskService.exe");
    client.waitForProcess("VeyradeskUi.exe");
    if (isHelped) {
        Installation::waitFor([&] { return backend.tell("customers").find("arrived") != std::string::npos; });
        backend.tell("pick-up 1 Anna");
        backend.tell("clipboards 1 on");
    }
    // After this time, the start is over, and repeated tasks share their wake-ups.
    std::this_thread::sleep_for(30s);
    reportRest(state, 10s);
}
void family(benchmark::State& state) {
    watch(state, false);
}
BENCHMARK(family)->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kSecond);

void helpedFamily(benchmark::State& state) {
    watch(state, true);
}
BENCHMARK(helpedFamily)->Arg(0)->Iterations(1)->Unit(benchmark::kSecond);

void bareProgram(benchmark::State& state) {
    const TestMachine machine;
    const BareProgram program;
    reportRest(state, 10s);
}
BENCHMARK(bareProgram)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
