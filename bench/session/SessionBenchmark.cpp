// Measures a support session: a chat line from the servers to the customer's windows and back, compared with
// a bare WebSocket and a bare pair of links; a new connection with a long history; and many new connections.

#include <QEventLoop>
#include <QFile>
#include <QSslConfiguration>
#include <QSslKey>
#include <QWebSocket>
#include <QWebSocketServer>
#include <atomic>
#include <chrono>
#include <fstream>
#include <future>
#include <memory>
#include <thread>

#include <benchmark/benchmark.h>

#include "ClientPrograms.h"
#include "ProcessFigures.h"
#include "application/Application.h"
#include "common/params/ComputerParams.h"
#include "session/MessageComposer.h"
#include "session/ServiceMessages.h"
#include "session/SessionController.h"
#include "session/files/FileManager.h"
#include "support/Built.h"
#include "support/Peer.h"
#include "support/ServerProcess.h"

namespace {

using namespace std::chrono_literals;
using namespace interprocess;
using namespace servicemessages;
using helper::ApplicationType;
using Clock = std::chrono::steady_clock;
using Milliseconds = std::chrono::duration<double, std::milli>;

// Questions in one measured round. The time of the round is divided by this number.
constexpr int lineCount = 2000;
// The customer answers exactly this text and ignores all others. The benchmarks use it to get one
// answer at a chosen point.
constexpr char question[] = "Are you there?";

// Plays the customer's windows in a separate process, and answers the question.
class Customer final : public IIpcControllerClient {
public:
    explicit Customer(Peer& process) : _process(process) {}

    // Without the main process there is nothing left to do. Stopping the scheduler lets run() in
    // playCustomer return, which ends this process.
    void onIpcClientDisconnected(const std::string&) override { _process.scheduler().stop(); }
    void onIpcClientMessageReceived(const ApplicationType& from, const std::string& json) override {
        const auto message = persistence::json_deserialize(json);
        const auto* const chat = std::get_if<ipcmessages::ChatMessage>(&*message);
        // Other kinds of messages give a null pointer here. The comparison also skips "Yes.",
        // which the servers send back; answering that too would never end.
        if (!chat || chat->message.value != question) return;
        _process.links.send(
            from, persistence::json_serialize(ipcmessages::ChatMessage{0, {}, {}, {"Yes."}, true, false}));
    }

private:
    Peer& _process;
};

// Registers the observer before the links start, so that it misses no message. The result of run()
// becomes the exit code of the process.
int playCustomer() {
    Peer process("AttendedUi", "bench");
    Customer customer(process);
    process.links.addObserver(&customer);
    process.links.start();
    return process.scheduler().run();
}

// Names the environment variable with the directory of the certificate files. main sets it, and
// ownCertificate reads it.
constexpr char authorityVariable[] = "BENCHMARK_AUTHORITY";

// The certificate of the servers. The client connects to no server without one.
QSslConfiguration ownCertificate() {
    // The directory must hold service.key, with an elliptic curve key, and service.crt.
    const auto path = qEnvironmentVariable(authorityVariable) + "/service.";
    QFile key(path + "key");
    key.open(QIODevice::ReadOnly);
    auto configuration = QSslConfiguration::defaultConfiguration();
    configuration.setLocalCertificateChain(QSslCertificate::fromPath(path + "crt"));
    configuration.setPrivateKey(QSslKey(&key, QSsl::Ec));
    return configuration;
}

// Plays the servers at the other end of the link, on a thread of its own.
class Service {
public:
    // Returns only when the server listens, so that `port` can be used at once. The promise lives
    // on this stack, which the wait keeps in place for the thread.
    Service() {
        std::promise<void> listening;
        _thread = std::thread([this, &listening] {
            // Sockets need the thread's loop from the beginning.
            QEventLoop loop;
            _loop = &loop;
            QWebSocketServer server("bench", QWebSocketServer::SecureMode);
            server.setSslConfiguration(ownCertificate());
            server.listen(QHostAddress::LocalHost);
            // No port was given to listen(), so the system chose a free one. It is written before
            // the promise is fulfilled, which makes it visible to the waiting thread.
            port = server.serverPort();
            QObject::connect(&server, &QWebSocketServer::newConnection, [&] {
                // A new connection replaces the earlier one, and send() uses the latest.
                _socket = server.nextPendingConnection();
                QObject::connect(_socket, &QWebSocket::binaryMessageReceived,
                                 [this](const QByteArray& message) { onMessage(message); });
            });
            listening.set_value();
            loop.exec();
        });
        listening.get_future().wait();
    }
    ~Service() {
        // The loop belongs to the other thread, so the call is queued there. The join then makes
        // sure that the thread no longer uses the members or its own sockets when they go.
        QMetaObject::invokeMethod(_loop, &QEventLoop::quit, Qt::QueuedConnection);
        _thread.join();
    }

    // Asks the question `count` times, one after the other, and sets `isAnswered` after the last answer.
    void ask(int count) {
        // Moves the work to the thread of the socket. `_left` and `_lastId` are used only there
        // and need no lock.
        QMetaObject::invokeMethod(
            _loop,
            [this, count] {
                _left = count;
                askOnce();
            },
            Qt::QueuedConnection);
    }

    std::uint16_t port = 0;
    // Both flags are set on the service's thread and read on the client's, so they are atomic.
    std::atomic<bool> isGreeted = false;
    std::atomic<bool> isAnswered = false;

private:
    void send(const Bytes& message) {
        _socket->sendBinaryMessage(
            {reinterpret_cast<const char*>(message.data()), static_cast<int>(message.size())});
    }
    void askOnce() {
        ++_lastId;
        send(chat(std::to_string(_lastId), _lastId, events::MessageSource::Technician, question).live());
    }
    // Drives the whole exchange: a request to connect is accepted, and an answer from the customer
    // is sent back and leads to the next question. So only one question is open at a time.
    void onMessage(const QByteArray& bytes) {
        using namespace SolvaneProtocol;
        const auto* const message = flatbuffers::GetRoot<ClientMessage>(bytes.data());
        if (message->payload_as_ConnectToSession()) {
            send(accepted({pickedUp("first", 0)}));
            isGreeted = true;
        }
        const auto* const event = message->payload_as_CustomerSessionEventPayload();
        // The client may report other events as well. Only a chat line counts as an answer.
        if (!event || !event->event_as_ChatMessage()) return;
        // The servers send each line back, too.
        ++_lastId;
        // The returned line takes an id of its own, so each round uses two: the first question has
        // 1, its answer 2, and the next question 3.
        send(chat(std::to_string(_lastId), _lastId, events::MessageSource::Customer, "Yes.").live());
        // With a count of 2000, the first 1999 answers lead to another question, and the last one
        // sets the flag.
        if (--_left > 0) return askOnce();
        isAnswered = true;
    }

    std::thread _thread;
    QEventLoop* _loop = nullptr;
    QWebSocket* _socket = nullptr;
    int _left = 0;
    std::int64_t _lastId = 0;
};

// The main process, linked with the windows.
struct Client : Peer, IIpcControllerClient {
    // Listens for the link before the windows are started, then runs the scheduler until they have
    // connected. A benchmark can therefore count on the windows from its first line.
    Client() : Peer("Attended", "bench") {
        links.addObserver(this);
        links.start();
        clientprograms::startWindows();
        runUntil([this] { return isLinked; });
    }

    template <typename Condition>
    void runUntil(const Condition& condition) {
        scheduler().runWhile([&] { return !condition(); });
    }

    void onIpcClientConnected(const std::string&) override { isLinked = true; }

    bool isLinked = false;
};

// Destroyed before Qt's static objects.
std::unique_ptr<Client> theClient;

// Valid only between the creation and the reset of `theClient` in main.
Client& client() {
    return *theClient;
}

// The controller is given references to the other members. It is declared last so that it is built
// after them and destroyed before them.
struct Session {
    // The default port suits a Link, which ignores the address.
    explicit Session(std::unique_ptr<common::IConnectionController> link, std::uint16_t port = 9)
        : controller(client().scheduler(), std::move(link), params, rights, *safeStore, *safeStore,
                     client().links, files) {
        params.setSessionId("bench");
        params.setWebsocketUrl("wss://127.0.0.1:" + std::to_string(port));
        controller.startSession();
    }

    common::ComputerParams values;
    solvane::service::SessionParams params{values};
    std::unique_ptr<common::ISafeStore> safeStore = common::createSafeStore(values);
    consent::TechnicianRights rights{*safeStore, true};
    solvane::service::FileManager files{{}, *client(), client().scheduler()};
    solvane::service::SessionController controller;
};

// Shared by chatLine and bareLine, so that both time the same exchange. Connecting happens before
// the loop and is not part of the time.
template <typename IsReady>
void askAndWait(benchmark::State& state, Service& service, const IsReady& isReady) {
    client().runUntil(isReady);
    for (auto _ : state) {
        const auto start = Clock::now();
        // Cleared before the question goes out. A flag left from the round before would end the
        // wait at once.
        service.isAnswered = false;
        service.ask(lineCount);
        client().runUntil([&] { return service.isAnswered.load(); });
        // The time of one question with its answer: a round of 500 ms gives 500 / 2000 = 0.25 ms.
        state.counters["ms_each"] = Milliseconds(Clock::now() - start).count() / lineCount;
    }
}

void chatLine(benchmark::State& state) {
    Service service;
    common::Logger logger("Benchmark");
    // The service is declared first, so it outlives the session that is connected to it.
    const Session session(common::createConnectionController(logger, client().scheduler(), *client(),
                                                             ApplicationType::Attended),
                          service.port);
    askAndWait(state, service, [&] { return service.isGreeted.load(); });
}
BENCHMARK(chatLine)->Unit(benchmark::kMillisecond)->UseRealTime();

// Forwards messages between the servers and the windows without a session.
class Forwarder final : public IIpcControllerClient {
public:
    explicit Forwarder(std::uint16_t port) : _queue(client().scheduler().createTaskQueue("Forwarder")) {
        client().links.addObserver(this);
        std::promise<void> running;
        _thread = std::thread([this, port, &running] {
            QEventLoop loop;
            QWebSocket socket;
            _socket = &socket;
            _loop = &loop;
            QObject::connect(&socket, &QWebSocket::connected, [this] { isConnected = true; });
            QObject::connect(&socket, &QWebSocket::binaryMessageReceived, [this](const QByteArray& message) {
                // Hands the message to the client's scheduler, so that the links are not used from
                // the socket's thread. The lambda holds its own copy of the message, since it runs
                // later.
                _queue->push([this, message] { toCustomer(message); });
            });
            socket.ignoreSslErrors();
            socket.open(QUrl(QString("wss://127.0.0.1:%1").arg(port)));
            // Tells only that `_loop` and `_socket` are set. The connection itself comes later and
            // is reported by `isConnected`.
            running.set_value();
            loop.exec();
        });
        running.get_future().wait();
    }
    ~Forwarder() override {
        // Stops the messages from the windows first, since each of them is posted to the loop that
        // ends next.
        client().links.removeObserver(this);
        QMetaObject::invokeMethod(_loop, &QEventLoop::quit, Qt::QueuedConnection);
        _thread.join();
    }

    std::atomic<bool> isConnected = false;

private:
    // Passes on chat lines and drops the rest. The customer's own lines come through here too, as
    // the service sends them back, but the windows do not answer them.
    void toCustomer(const QByteArray& bytes) {
        const auto* const event =
            flatbuffers::GetRoot<SolvaneProtocol::Message>(bytes.data())
                ->payload_as_SolvaneProtocol_Session_SessionEvents_SessionEventPayload();
        const auto* const line = event ? event->event_as_ChatMessageReceived() : nullptr;
        if (!line) return;
        client().links.send(ApplicationType::AttendedUi,
                            persistence::json_serialize(ipcmessages::ChatMessage{
                                0, event->id()->str(), {}, {line->text()->str()}, false, false}));
    }
    // The way back: turns the answer of the windows into a message for the servers. std::get
    // throws for any other kind of message, so the windows may send only chat lines here.
    void onIpcClientMessageReceived(const ApplicationType&, const std::string& json) override {
        const auto message = persistence::json_deserialize(json);
        const auto bytes = solvane::service::messagecomposer::ComposeChatMessage(
            "bench", std::get<ipcmessages::ChatMessage>(*message).message.value);
        QMetaObject::invokeMethod(
            _loop,
            [this, data = QByteArray(reinterpret_cast<const char*>(bytes.data()),
                                     static_cast<int>(bytes.size()))] { _socket->sendBinaryMessage(data); },
            Qt::QueuedConnection);
    }

    const std::unique_ptr<common::ITaskQueue> _queue;
    std::thread _thread;
    QWebSocket* _socket = nullptr;
    QEventLoop* _loop = nullptr;
};

void bareLine(benchmark::State& state) {
    Service service;
    Forwarder forwarder(service.port);
    askAndWait(state, service, [&] { return forwarder.isConnected.load(); });
}
BENCHMARK(bareLine)->Unit(benchmark::kMillisecond)->UseRealTime();

// A link to the servers that the benchmark controls.
struct Link final : common::IConnectionController {
    void start(const std::string&) override {}
    void stop() override {}
    void restart() override {}
    // Stands in for the network: it counts the chat lines of the customer and reports success at
    // once, so a sender never waits.
    void sendMessage(const common::Bytes& message, Completion completion) override {
        const auto* const event = flatbuffers::GetRoot<SolvaneProtocol::ClientMessage>(message.data())
                                      ->payload_as_CustomerSessionEventPayload();
        if (event && event->event_as_ChatMessage()) ++answers;
        if (completion) completion(true);
    }
    void setProxyCredentials(const std::string&, const std::wstring&, const std::wstring&) override {}
    void setHeader(const std::string&, const std::string&) override {}
    void resetBackoff() override {}
    void setSecondaryAndFallbackUrls(const std::string&, const std::string&) override {}
    void requestStart(std::int32_t) override {}

    int answers = 0;
};

// Processor time of the calling thread, in milliseconds. It stands still while the thread sleeps,
// so waiting for the windows does not look like a busy thread.
double threadTimeMs() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

// The time until the customer's windows have the whole history. A second task that always wants to run
// measures how long the main thread is busy without a break.
void reconnect(benchmark::State& state) {
    // The session owns the link. This pointer is only for playing the servers' part and is valid
    // as long as the session is.
    auto* const link = new Link;
    const Session session{std::unique_ptr<common::IConnectionController>(link)};
    double longest = 0;
    double last = 0;
    const auto queue = client().scheduler().createTaskQueue("Probe");
    // The task asks to run again each time, so the processor time between two runs is what other
    // work took in one piece. Runs at 40 ms and 52 ms mean a hold of 12 ms.
    queue->push(
        [&](bool& runAgain, std::uint32_t) {
            const auto now = threadTimeMs();
            longest = std::max(longest, now - last);
            last = now;
            runAgain = true;
        },
        1);
    std::int64_t id = 0;
    for (auto _ : state) {
        state.PauseTiming();
        std::vector<Event> history{pickedUp("first", 0)};
        for (int i = 1; i < state.range(0); ++i) {
            const bool isLast = i + 1 == state.range(0);
            // Goes on counting over the iterations, so each history brings lines with new ids.
            ++id;
            history.push_back(chat(std::to_string(id), id, events::MessageSource::Technician,
                                   isLast ? question : "It will not take long."));
        }
        const auto message = accepted(history);
        link->answers = 0;
        link->delegate()->onConnected({}, 0, {}, {});
        // Building the history ran on this thread as well. Without this reset, the probe would
        // count it as a hold.
        last = threadTimeMs();
        state.ResumeTiming();
        link->delegate()->onMessage(message);
        client().runUntil([&] { return link->answers > 0; });
        state.PauseTiming();
        // Puts the session back into the state without a link, so the next iteration is a new
        // connection again. This is not timed.
        link->delegate()->onDisconnected(true);
        state.ResumeTiming();
    }
    // The probe refers to local variables and would go on running, so it is ended before they
    // disappear.
    queue->finish([] {}, true);
    state.counters["longest_hold_ms"] = longest;
}
BENCHMARK(reconnect)->Arg(1000)->Arg(10'000)->Iterations(5)->Unit(benchmark::kMillisecond)->UseRealTime();

void thousandReconnects(benchmark::State& state) {
    auto* const link = new Link;
    const Session session{std::unique_ptr<common::IConnectionController>(link)};
    const auto history =
        accepted({pickedUp("1", 1), chat("2", 2, events::MessageSource::Technician, "Hello!")});
    const auto queue = client().scheduler().createTaskQueue("Wait");
    // Plays one short connection with the same history each time. The task at the end makes the
    // scheduler run before the next connection, so that work does not just pile up.
    const auto comeBack = [&] {
        link->delegate()->onConnected({}, 0, {}, {});
        link->delegate()->onMessage(history);
        link->delegate()->onDisconnected(true);
        bool isDone = false;
        queue->push([&] { isDone = true; }, 1);
        client().runUntil([&] { return isDone; });
    };
    // The first thousand fill caches and memory pools. What the second thousand adds is then
    // closer to real growth.
    for (int i = 0; i < 1000; ++i) comeBack();
    const auto before = memory("VmRSS");
    for (auto _ : state) {
        for (int i = 0; i < 1000; ++i) comeBack();
    }
    // Each lost link has a check that ends at its next run.
    const auto end = Clock::now() + 4s;
    // Runs the scheduler instead of sleeping, since the checks are tasks that need it to end. This
    // must come before the second look at the memory.
    client().runUntil([&] { return Clock::now() > end; });
    state.counters["more_MB"] = memory("VmRSS") - before;
}
BENCHMARK(thousandReconnects)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

// One program plays several parts. Started as the windows, it is the customer; started as the main
// process, it runs the benchmarks; otherwise it starts itself as the main process.
int main(int argc, char** argv) {
    if (clientprograms::runsAs(clientprograms::windows)) return playCustomer();
    if (!clientprograms::runsAs(clientprograms::mainProcess))
        return clientprograms::runAsMainProcess(argc, argv, [] {
            trustAuthority();
            // The environment carries the path to the process that runs the benchmarks, where the
            // service reads it.
            setenv(authorityVariable, built("authority").c_str(), 1);
        });
    // Starts the log, as each process of the client does.
    common::Logger::init("Benchmark", common::ILogger::Level::Info);
    // Also starts Qt, which the threads of the servers need.
    theClient = std::make_unique<Client>();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    theClient.reset();
}
