#include <QLocalServer>
#include <QLocalSocket>
#include <algorithm>
#include <chrono>
#include <future>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include <benchmark/benchmark.h>

#include "ClientPrograms.h"
#include "common/logging/Logger.h"
#include "interprocess/IpcMessage.h"
#include "support/Peer.h"

// Measures the cost of a message of 1 KB: its conversion to JSON, and the time to another process and back,
// compared with a bare pair of sockets. The argument is the number of messages that are sent at once.
namespace {

using namespace std::chrono_literals;
using namespace interprocess;
using Clock = std::chrono::steady_clock;

constexpr int MessageCount = 10'000;

std::string chatMessage() {
    ipcmessages::ChatMessage message;
    message.message.value.assign(900, 'x');
    return persistence::json_serialize(message);
}

void serialize(benchmark::State& state) {
    const auto message = *persistence::json_deserialize(chatMessage());
    for (auto _ : state) benchmark::DoNotOptimize(persistence::json_serialize(message));
}
BENCHMARK(serialize);

void deserialize(benchmark::State& state) {
    const auto json = chatMessage();
    for (auto _ : state) benchmark::DoNotOptimize(persistence::json_deserialize(json));
}
BENCHMARK(deserialize);

// Sends the messages in groups, and reports the time until the answers.
class Journeys {
public:
    void answered() {
        _answered[_answers] = Clock::now();
        ++_answers;
    }

    template <typename Send, typename WaitWhile>
    void run(benchmark::State& state, Send send, WaitWhile waitWhile) {
        for (auto _ : state) {
            _answers = 0;
            for (int sent = 0; sent < MessageCount;) {
                for (int i = 0; i < state.range(0); ++i) {
                    _sent[sent++] = Clock::now();
                    send();
                }
                waitWhile([&] { return _answers < sent; });
            }
        }
        std::vector<double> times(MessageCount);
        std::transform(_answered.begin(), _answered.end(), _sent.begin(), times.begin(),
                       [](auto end, auto start) {
                           return std::chrono::duration<double, std::micro>(end - start).count();
                       });
        std::nth_element(times.begin(), times.begin() + MessageCount * 99 / 100, times.end());
        state.counters["p99_us"] = times[MessageCount * 99 / 100];
        state.SetItemsProcessed(state.iterations() * MessageCount);
    }

private:
    std::vector<Clock::time_point> _sent{MessageCount};
    std::vector<Clock::time_point> _answered{MessageCount};
    int _answers = 0;
};

class Sender final : public IIpcControllerClient {
public:
    void onIpcClientConnected(const std::string&) override { isConnected = true; }
    void onIpcClientMessageReceived(const helper::ApplicationType&, const std::string&) override {
        journeys.answered();
    }

    bool isConnected = false;
    Journeys journeys;
};

class Answerer final : public IIpcControllerClient {
public:
    explicit Answerer(Peer& process) : _process(process) {}

    void onIpcClientDisconnected(const std::string&) override { _process.scheduler().stop(); }
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string&) override {
        _process.links.send(from, "ok");
    }

private:
    Peer& _process;
};

int answer() {
    Peer process("AttendedUi", "bench");
    Answerer answerer(process);
    process.links.addObserver(&answerer);
    process.links.start();
    return process.scheduler().run();
}

// Destroyed before Qt's static objects.
struct MainProcess {
    Sender sender;
    Peer process{"Attended", "bench"};
};
std::unique_ptr<MainProcess> mainProcess;

void controllers(benchmark::State& state) {
    if (!mainProcess) mainProcess = std::make_unique<MainProcess>();
    auto& [sender, process] = *mainProcess;
    if (!sender.isConnected) {
        process.links.addObserver(&sender);
        process.links.start();
        clientprograms::startWindows();
        process.scheduler().runWhile([] { return !mainProcess->sender.isConnected; });
    }
    const auto json = chatMessage();
    sender.journeys.run(
        state, [&] { mainProcess->process.links.send(helper::ApplicationType::AttendedUi, json); },
        [&](const auto& condition) { mainProcess->process.scheduler().runWhile(condition); });
}
BENCHMARK(controllers)->Arg(1)->Arg(MessageCount)->Unit(benchmark::kMillisecond)->UseRealTime();

// Calls `onFrame` for each complete frame.
template <typename OnFrame>
void readFrames(QLocalSocket& socket, int size, OnFrame onFrame) {
    for (; socket.bytesAvailable() >= size; onFrame()) benchmark::DoNotOptimize(socket.read(size));
}

void barePair(benchmark::State& state) {
    const auto name = QString("bench-%1").arg(Clock::now().time_since_epoch().count());
    const QByteArray message(4 + 2 * static_cast<int>(chatMessage().size()), 'x');
    const QByteArray answer(8, 'x');
    std::promise<void> listening;
    std::thread other([&] {
        QLocalServer server;
        server.listen(name);
        listening.set_value();
        server.waitForNewConnection(-1);
        auto* const socket = server.nextPendingConnection();
        while (socket->waitForReadyRead(-1)) {
            readFrames(*socket, message.size(), [&] {
                socket->write(answer);
                socket->flush();
            });
        }
    });
    listening.get_future().wait();
    {
        Journeys journeys;
        QLocalSocket socket;
        socket.connectToServer(name);
        socket.waitForConnected();
        journeys.run(
            state,
            [&] {
                socket.write(message);
                socket.flush();
            },
            [&](const auto& condition) {
                while (condition()) {
                    socket.waitForReadyRead(-1);
                    readFrames(socket, answer.size(), [&] { journeys.answered(); });
                }
            });
    }
    other.join();
}
BENCHMARK(barePair)->Arg(1)->Arg(MessageCount)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

int main(int argc, char** argv) {
    if (clientprograms::runsAs(clientprograms::windows)) return answer();
    if (!clientprograms::runsAs(clientprograms::mainProcess))
        return clientprograms::runAsMainProcess(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    mainProcess.reset();
}
