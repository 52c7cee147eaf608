// Measures an agent: its cost while nothing happens, compared with bare heartbeats; the time from a
// technician's click to an open session, compared with a client that is started for one; and whether the
// agent grows after many connections and sessions.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <thread>

#include "LongestWait.h"
#include "ProcessFigures.h"
#include "Rest.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "qt-platform/QtCorePlatform.h"
#include "support/AgentLink.h"
#include "support/InstalledAgent.h"
#include "support/Keeper.h"
#include "support/MachineScreen.h"
#include "support/StandIn.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto agent = InstalledAgent::program;

std::size_t count(const std::string& text, const std::string& part) {
    std::size_t number = 0;
    for (auto at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) ++number;
    return number;
}

struct Reach {
    Reach() {
        trustAuthority();
        servers.tell("admit any");
    }
    std::size_t heard(const std::string& message) const { return count(servers.output(), message); }

    const StandIn servers;
    const InstalledAgent client{servers.url()};
    const MachineScreen screen;
};

// Only sends the heartbeats of an agent over a WebSocket, with the same main loop as the agent.
int beat(const std::string& url) {
    const auto scheduler =
        common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"), 10ms);
    QtCorePlatform platform(scheduler.get(), nullptr, "Benchmark");
    const auto queue = scheduler->createTaskQueue("Heartbeats");
    const auto socket = platform.createWebSocket();
    socket->setConnectedHandler([&](const auto&, auto, const auto&, const auto&) {
        queue->push(
            [&](bool& runAgain, std::uint32_t) {
                const std::string heartbeat = R"({"Type":"Heartbeat"})";
                socket->sendBinaryMessage({heartbeat.begin(), heartbeat.end()});
                runAgain = true;
            },
            3000);
    });
    socket->open("wss" + url.substr(5));
    return scheduler->run();
}

void rest(benchmark::State& state, const Reach& reach, const std::string& program) {
    while (reach.servers.links().empty()) std::this_thread::sleep_for(10ms);
    // After this time, the start is over.
    std::this_thread::sleep_for(15s);
    reportRest(state, 30s, program);
}

// Installs the agent. Otherwise it would look for its process checker and its tray again and again.
void agentAtRest(benchmark::State& state) {
    const Reach reach;
    reach.client.waitForExit(reach.client.start(agent, {"-regsvc"}));
    rest(state, reach, agent);
}
BENCHMARK(agentAtRest)->Iterations(1)->Unit(benchmark::kSecond);

void bareHeartbeats(benchmark::State& state) {
    const Reach reach;
    constexpr auto program = "Beat.exe";
    std::filesystem::copy_file("/proc/self/exe", reach.client.folder() / program);
    const auto process = reach.client.start(program, {"beat", reach.servers.url()});
    rest(state, reach, program);
    kill(static_cast<pid_t>(process), SIGKILL);
}
BENCHMARK(bareHeartbeats)->Iterations(1)->Unit(benchmark::kSecond);

void report(benchmark::State& state, const Belongings& before, const Belongings& after) {
    state.counters["MB_before"] = before.megabytes;
    state.counters["MB_after"] = after.megabytes;
    state.counters["more_threads"] = after.threads - before.threads;
    state.counters["more_files"] = after.files - before.files;
}

// Opens 200 sessions, one after the other. The first 20 use memory that the agent keeps, so the comparison
// begins after them.
void clickToHello(benchmark::State& state) {
    constexpr int first = 20;
    const Reach reach;
    const auto process = reach.client.start(agent, {"-RegisteredProcess"});
    while (reach.heard("DeviceUpdate") == 0) std::this_thread::sleep_for(10ms);
    Belongings before{};
    int session = 0;
    for (auto _ : state) {
        const auto hellos = reach.heard("ConnectToSession");
        const auto begin = Clock::now();
        reach.servers.tell("reach 1 Anna");
        while (reach.heard("ConnectToSession") == hellos) std::this_thread::sleep_for(1ms);
        state.SetIterationTime(std::chrono::duration<double>(Clock::now() - begin).count());
        reach.servers.tell("end " + std::to_string(++session));
        while (reach.servers.tell("devices").find("in a session") != std::string::npos)
            std::this_thread::sleep_for(5ms);
        if (session == first) before = belongingsOf(process);
    }
    report(state, before, belongingsOf(process));
}
BENCHMARK(clickToHello)->Iterations(200)->UseManualTime()->Unit(benchmark::kMillisecond);

void attendedStartToHello(benchmark::State& state) {
    const Reach reach;
    reach.servers.tell("open 123456");
    for (auto _ : state) {
        const auto hellos = reach.heard("ConnectToSession");
        std::ofstream(reach.client.folder() / "params.json")
            << R"({"PinCode":"123456","WebsiteUrl":")" << reach.servers.url() << R"("})";
        const auto begin = Clock::now();
        const auto process = reach.client.start("VeyradeskService.exe", {"-RegisteredProcess"});
        while (reach.heard("ConnectToSession") == hellos) std::this_thread::sleep_for(1ms);
        state.SetIterationTime(std::chrono::duration<double>(Clock::now() - begin).count());
        kill(static_cast<pid_t>(process), SIGKILL);
        reach.client.waitForExit(process);
    }
}
BENCHMARK(attendedStartToHello)->Iterations(15)->UseManualTime()->Unit(benchmark::kMillisecond);

// Connects one link 1,000 times, without the usual pauses. At each connection, the agent describes the
// computer again. Meanwhile the main thread has other work.
void reconnects(benchmark::State& state) {
    constexpr int first = 100;
    // Switches the log off. Without a sink, its records would stay in memory.
    common::Logger::init("Benchmark", common::ILogger::Level::None);
    AgentLink link(1, 0);
    const StandIn servers;
    servers.tell("admit any");

    OtherWork work(link.platform.scheduler());
    // Reading the servers' output takes time, which does not count.
    const auto waitForLink = [&](std::size_t number) {
        link.platform.runUntil([&, round = 0]() mutable {
            if (++round % 20 != 0) return false;
            work.mainThread.note();
            const bool isThere = count(servers.output(), "DeviceUpdate") >= number;
            work.mainThread.begin();
            return isThere;
        });
    };
    link.controller->start(servers.url());
    waitForLink(1);
    Belongings before{};
    std::size_t connection = 1;
    for (auto _ : state) {
        servers.tell("cut");
        work.mainThread.begin();
        waitForLink(++connection);
        if (connection == first) before = belongingsOf();
    }
    work.report(state);
    // The last check of a connection is made after a minute.
    link.platform.runUntil([] { return false; }, 62s);
    report(state, before, belongingsOf());
}
BENCHMARK(reconnects)->Iterations(1000)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv) {
    if (argc == 3 && argv[1] == std::string("beat")) return beat(argv[2]);
    splitOff();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
