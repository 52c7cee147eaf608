// Measures how soon an agent sends heartbeats again after an update and after a restart of the computer,
// compared with the first start of its service. All three times include the pauses of the service manager.

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <thread>
#include <vector>

#include "LogTime.h"
#include "bench/Median.h"
#include "support/InstalledAgent.h"
#include "support/MachineScreen.h"
#include "support/StandIn.h"

using namespace std::chrono_literals;

namespace {

constexpr auto processChecker = "VeyradeskProcessChecker.exe";
constexpr auto updater = "unattended-updater.exe";

struct Reach {
    Reach() {
        trustAuthority();
        servers.tell("admit any");
    }
    int heartbeats() const {
        const std::string status = servers.tell("status"), name = "heartbeats: ";
        const auto at = status.find(name);
        return at == std::string::npos ? 0 : std::atoi(status.c_str() + at + name.size());
    }
    // In milliseconds.
    double timeToNext(double begin) const {
        for (const int before = heartbeats(); heartbeats() == before;) std::this_thread::sleep_for(5ms);
        return timeOfDay() - begin;
    }
    void waitWhile(const char* program, bool isRunning) const {
        while (client.running(program).empty() != isRunning) std::this_thread::sleep_for(1ms);
    }

    const StandIn servers;
    // Otherwise the first heartbeat comes after three seconds.
    const InstalledAgent client{servers.url(), R"(,"HeartbeatPeriodInMs":"20")"};
    const MachineScreen screen;
};

void agentReturns(benchmark::State& state) {
    std::vector<double> first, updated, restarted;
    for (auto _ : state) {
        const Reach reach;
        const auto& client = reach.client;
        client.start(InstalledAgent::program, {"-regsvc"});
        reach.waitWhile(processChecker, false);
        first.push_back(reach.timeToNext(timeOfDay()));

        reach.servers.tell("update 1 9.0");
        reach.waitWhile(updater, false);
        reach.waitWhile(updater, true);
        updated.push_back(reach.timeToNext(timeOfDay()));

        client.play("shut-down");
        const double begin = timeOfDay();
        std::thread start([&] { client.play("restart"); });
        restarted.push_back(reach.timeToNext(begin));
        start.join();
        state.SetIterationTime(restarted.back() / 1000);
    }
    state.counters["first_start_ms"] = median(first);
    state.counters["after_update_ms"] = median(updated);
    state.counters["after_restart_ms"] = median(restarted);
}
BENCHMARK(agentReturns)->Iterations(7)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
