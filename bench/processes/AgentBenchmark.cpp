// The agent on a computer that nobody sits at: what it costs for months, beside the bare heartbeats; how soon
// a technician's click opens a session, beside a client that is started for one; and whether it stays as
// small as it was after many connections and sessions.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <csignal>
#include <thread>

#include "ProcessFigures.h"
#include "Rest.h"
#include "agent/ApiEndpointCalls.h"
#include "agent/AppletCache.h"
#include "agent/AppletController.h"
#include "agent/SessionController.h"
#include "agent/UnattendedUpdateController.h"
#include "common/params/ComputerParams.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "connection/Downloader.h"
#include "interprocess/IpcLocalSocketController.h"
#include "qt-platform/QtCorePlatform.h"
#include "support/InstalledAgent.h"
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

// A WebSocket that says the agent's heartbeats, on the loop that the agent runs on.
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
    return scheduler->run({});
}

void rest(benchmark::State& state, const Reach& reach, const std::string& program) {
    while (reach.servers.links().empty()) std::this_thread::sleep_for(10ms);
    // What belongs to the start is over by then.
    std::this_thread::sleep_for(15s);
    reportRest(state, 300s, program);
}

void agentAtRest(benchmark::State& state) {
    const Reach reach;
    reach.client.start(agent, {"-RegisteredProcess"});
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

// 200 sessions, one after the other. The first ones bring what stays.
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

// Leaves the link's pauses out.
class ImpatientScheduler final : public common::ITaskScheduler {
public:
    explicit ImpatientScheduler(common::ITaskScheduler& scheduler) : _scheduler(scheduler) {}

    std::unique_ptr<common::ITaskQueue> createTaskQueue(const std::string& name) override {
        return std::make_unique<Queue>(_scheduler.createTaskQueue(name));
    }
    int run(const std::vector<std::string>& arguments) override { return _scheduler.run(arguments); }
    void stop() override { _scheduler.stop(); }
    void runWhile(const common::ITaskQueue::Condition& condition) override { _scheduler.runWhile(condition); }
    void runTasks(const std::string& queue, bool ignoreDelay) override {
        _scheduler.runTasks(queue, ignoreDelay);
    }
    std::size_t taskCount() const override { return _scheduler.taskCount(); }
    common::IMainLoop& mainLoop() override { return _scheduler.mainLoop(); }

private:
    struct Queue final : common::ITaskQueue {
        explicit Queue(std::unique_ptr<ITaskQueue> queue) : queue(std::move(queue)) {}

        std::string name() const override { return queue->name(); }
        std::uint32_t push(Task task, TaskPriority priority) override {
            return queue->push(std::move(task), priority);
        }
        std::uint32_t push(Task task, std::int64_t, TaskPriority priority) override {
            return queue->push(std::move(task), priority);
        }
        void runNow(const Condition& condition, bool ignoreDelay) override {
            queue->runNow(condition, ignoreDelay);
        }
        void finish(Task finalTask, bool drop) override { queue->finish(std::move(finalTask), drop); }
        bool hasTasks() const override { return queue->hasTasks(); }
        void assertOnNextPush() override { queue->assertOnNextPush(); }

        const std::unique_ptr<ITaskQueue> queue;
    };

    common::ITaskScheduler& _scheduler;
};

struct NoTray final : solvane::unattended::IUserInterfaceController {
    bool send(const interprocess::ipcmessages::IpcMessage&) override { return true; }
    bool sendSync(const interprocess::ipcmessages::IpcMessage&) override { return true; }
};

// 1,000 connections of one link. Meanwhile something else wants the main thread each millisecond, as a
// session would.
void reconnects(benchmark::State& state) {
    using namespace solvane::unattended;
    constexpr int first = 100;
    // Without a place to go, its records would wait for one.
    common::Logger::init("Benchmark", common::ILogger::Level::None);
    const TestMachine machine;
    const StandIn servers;
    trustAuthority();
    servers.tell("admit any");
    const auto scheduler =
        common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"), 10ms);
    ImpatientScheduler impatient(*scheduler);
    QtCorePlatform platform(scheduler.get(), nullptr, "Benchmark");
    common::Logger logger("Benchmark");
    common::ComputerParams params;
    params.setValue("CompanyToken", "company-token");
    interprocess::IpcLocalSocketController links("Unattended", "benchmark", *scheduler, &platform,
                                                 std::make_unique<common::Logger>("Links"));
    NoTray tray;
    const auto downloader = [&] {
        return common::Downloader::create(scheduler->createTaskQueue("Downloader"),
                                          std::make_unique<common::Logger>("Downloader"), platform);
    };
    SessionController::Parts parts;
    parts.link =
        common::createConnectionController(logger, impatient, platform, helper::ApplicationType::Unattended);
    parts.calls = std::make_unique<ApiEndpointCalls>(platform);
    parts.applets = std::make_unique<AppletController>(params, scheduler->createTaskQueue("AppletController"),
                                                       std::make_unique<AppletCache>(downloader()),
                                                       std::weak_ptr<IUserInterfaceController>());
    parts.updates =
        std::make_unique<UnattendedUpdateController>(scheduler->createTaskQueue("Updates"), downloader());
    SessionController link(*scheduler, params, links, tray, std::move(parts));

    const auto queue = scheduler->createTaskQueue("Other work");
    auto last = Clock::now();
    Clock::duration longest{};
    queue->push(
        [&](bool& runAgain, std::uint32_t) {
            const auto now = Clock::now();
            longest = std::max(longest, now - last);
            last = now;
            runAgain = true;
        },
        1);
    const auto waitForLink = [&](std::size_t number) {
        // The heard text grows; only its end is new.
        scheduler->runWhile([&] {
            static int round = 0;
            return ++round % 20 != 0 || count(servers.output(), "DeviceUpdate") < number;
        });
    };
    link.start(servers.url());
    waitForLink(1);
    Belongings before{};
    std::size_t connection = 1;
    longest = {};
    for (auto _ : state) {
        servers.tell("cut");
        last = Clock::now();
        waitForLink(++connection);
        if (connection == first) before = belongingsOf();
    }
    state.counters["longest_wait_ms"] = std::chrono::duration<double, std::milli>(longest).count();
    // The last check of a connection comes after a minute.
    const auto end = Clock::now() + 62s;
    scheduler->runWhile([end] { return Clock::now() < end; });
    report(state, before, belongingsOf());
    queue->finish([](bool&, std::uint32_t) {}, true);
}
BENCHMARK(reconnects)->Iterations(1000)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv) {
    if (argc == 3 && argv[1] == std::string("beat")) return beat(argv[2]);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
