// What a client costs while nothing happens: all its processes, with a link to the service and an open user
// interface. Beside it a program that only waits.

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "BareProgram.h"
#include "Rest.h"
#include "support/Built.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/StandIn.h"

using namespace std::chrono_literals;

namespace {

// With 1, the client is the one that the component test plays with.
void family(benchmark::State& state) {
    const StandIn backend;
    const Installation client;
    constexpr auto library = "libVeyradeskRemoteSupport.so";
    if (state.range() == 1) client.install(built(std::string("component-test/") + library), library);
    const MachineScreen screen;
    trustAuthority();
    backend.tell("open 123456");
    backend.download("/downloadApplet?pin=123456", client.folder() / "params.json");
    const auto start = std::chrono::steady_clock::now();
    client.start("VeyradeskService.exe");
    Installation::waitFor([&] { return backend.tell("customers").find("arrived") != std::string::npos; });
    state.counters["ms_until_hello"] =
        std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    client.waitForProcess("VeyradeskUi.exe");
    // By then what belongs to the start is over, and what repeats has found its common time.
    std::this_thread::sleep_for(30s);
    reportRest(state, 10s);
}
BENCHMARK(family)->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kSecond);

void bareProgram(benchmark::State& state) {
    const TestMachine machine;
    const BareProgram program;
    reportRest(state, 10s);
}
BENCHMARK(bareProgram)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
