#include <sys/wait.h>

#include <chrono>
#include <string>

#include <benchmark/benchmark.h>

#include "ClientPrograms.h"
#include "common/logging/Logger.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "interprocess/IpcController.h"
#include "interprocess/IpcLocalSocketController.h"
#include "qt-platform/QtCorePlatform.h"

// Measures how long texts of 1 KB take to another process, over message queues and over local sockets: a
// single text, and a thousand at once. The other process answers after the last text.
namespace {

using namespace std::chrono_literals;
using namespace interprocess;
using Kind = helper::ApplicationType;

struct Process final : IIpcControllerClient {
    Process(Kind kind, bool overQueues) {
        const std::string name = helper::toString(kind);
        if (overQueues) {
            links = std::make_unique<IpcController>(name, "bench", *scheduler,
                                                    std::make_unique<common::Logger>("IpcController"));
        } else {
            links = std::make_unique<IpcLocalSocketController>(
                name, "bench", *scheduler, &qt, std::make_unique<common::Logger>("IpcLocalSocketController"));
        }
        links->addObserver(this);
        links->start();
    }
    ~Process() override { links->stop(); }

    void onIpcClientConnected(const std::string&) override { isConnected = true; }
    // The texts are "xxx...", and the last one is "answer".
    void onIpcClientMessageReceived(const Kind& from, const std::string& text) override {
        if (text == "answer") links->send(from, "here");
        if (text == "here") isAnswered = true;
        if (text == "goodbye") scheduler->stop();
    }

    std::shared_ptr<common::TaskSchedulerWin> scheduler =
        common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"), 1ms);
    QtCorePlatform qt{scheduler.get(), nullptr, "Benchmark"};
    std::unique_ptr<IIpcController> links;
    bool isConnected = false;
    bool isAnswered = false;
};

int answer(bool overQueues) {
    Process process(Kind::AttendedUi, overQueues);
    process.links->connectToService(helper::toString(Kind::Attended));
    return process.scheduler->run();
}

void send(benchmark::State& state, bool overQueues) {
    Process process(Kind::Attended, overQueues);
    const auto other = clientprograms::startWindows(overQueues ? "queues" : "sockets");
    process.scheduler->runWhile([&] { return !process.isConnected; });
    const std::string text(1000, 'x');
    for (auto _ : state) {
        process.isAnswered = false;
        for (int i = 1; i < state.range(0); ++i) process.links->send(Kind::AttendedUi, text);
        process.links->send(Kind::AttendedUi, "answer");
        process.scheduler->runWhile([&] { return !process.isAnswered; });
    }
    process.links->send(Kind::AttendedUi, "goodbye");
    waitpid(other, nullptr, 0);
}
// Each call of the function starts a pair of processes.
void measure(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(1)->Arg(1000)->Iterations(20)->Unit(benchmark::kMillisecond)->UseRealTime();
}
BENCHMARK_CAPTURE(send, overSockets, false)->Apply(measure);
BENCHMARK_CAPTURE(send, overQueues, true)->Apply(measure);

} // namespace

int main(int argc, char** argv) {
    if (clientprograms::runsAs(clientprograms::windows)) return answer(argv[1] == std::string("queues"));
    if (!clientprograms::runsAs(clientprograms::mainProcess))
        return clientprograms::runAsMainProcess(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
