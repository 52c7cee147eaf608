#include <atomic>
#include <catch2/catch.hpp>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <utility>

#include "common/Folders.h"
#include "platform/state/Accounts.h"
#include "platform/state/PipePath.h"
#include "platform/system/Identity.h"
#include "support/Inbox.h"
#include "support/InstalledPython.h"
#include "support/LogLines.h"
#include "support/RawPeer.h"
#include "support/TestPlatform.h"
#include "windows.h"

namespace {

using Events = std::vector<std::string>;
using Kind = helper::ApplicationType;

// Stores the events of a link as "event:target" and "target says message".
void observe(IIpcLocalSocket& socket, Inbox<std::string>& events) {
    const auto note = [&events](const std::string& what) {
        return
            [&events, what](IIpcLocalSocket*, const std::string& target) { events.put(what + ":" + target); };
    };
    socket.setTargetHandler(note("target"));
    socket.setDisconnectedHandler(note("disconnected"));
    socket.setErrorHandler(note("error"));
    socket.setMessageHandler(
        [&events](IIpcLocalSocket*, const std::string& target, const std::string& message) {
            events.put(target + " says " + message);
        });
}

// A server that stores all events and keeps its links.
class Server {
public:
    Server(QtCorePlatform& platform, const std::string& name)
        : _server(platform.createIpcLocalServer(name, [this](QtOwned<IIpcLocalSocket> socket) {
              observe(*socket, events);
              const std::lock_guard lock(_mutex);
              _links.push_back(std::move(socket));
          })) {}
    ~Server() { _server.reset(); }

    IIpcLocalSocket& link(std::size_t index) {
        const std::lock_guard lock(_mutex);
        return *_links.at(index);
    }

    std::size_t linkCount() const {
        const std::lock_guard lock(_mutex);
        return _links.size();
    }

    Inbox<std::string> events;

private:
    mutable std::mutex _mutex;
    std::vector<QtOwned<IIpcLocalSocket>> _links;
    QtOwned<IIpcLocalServer> _server;
};

void waitUntil(const std::function<bool()>& condition) {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (!condition() && std::chrono::steady_clock::now() < limit) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

constexpr const char* serverVariable = "TEST_SERVER";

} // namespace

TEST_CASE("The first text of a peer is its name, the others are messages") {
    TestPlatform platform;
    const InstalledPython python(Kind::UnattendedUi);
    Server server(*platform, "Service_1");
    RawPeer peer(platform::pipePath("Service_1"), R"(
connection = connect()
connection.sendall(frame("") + frame("UnattendedUi") + frame("one") + frame("") + frame("two"))
say(receive(connection).hex())
)",
                 python.command());
    CHECK(server.events.waitFor(3) ==
          Events{"target:UnattendedUi", "UnattendedUi says one", "UnattendedUi says two"});
    auto& link = server.link(0);
    CHECK(link.target() == "UnattendedUi");
    CHECK(link.writeData("ab"));
    CHECK(peer.readLine() == "0000000400610062");
    CHECK(server.events.waitFor(4).back() == "disconnected:UnattendedUi");
    CHECK_FALSE(link.isConnected());
}

// After the end of the process, another program with more rights may get its id.
TEST_CASE("A connection speaks for the process that has made it, also when that has gone") {
    TestPlatform platform;
    const InstalledPython python(Kind::UnattendedUi);
    Server server(*platform, "Service_1");
    RawPeer peer(platform::pipePath("Service_1"), R"(
connection = connect()
receive(connection)
maker = os.getpid()
if os.fork(): os._exit(0)
while os.getppid() == maker: time.sleep(0.01)
connection.sendall(frame("UnattendedUi"))
say("told")
)",
                 python.command());
    waitUntil([&] { return server.linkCount() == 1; });
    server.link(0).writeData("go");
    CHECK(peer.readLine() == "told");
    CHECK(server.events.waitFor(1).front() == "target:UnattendedUi");
}

TEST_CASE("Only the system, administrators and the session's user get in") {
    TestPlatform platform;
    const InstalledPython python(Kind::UnattendedUi);
    const auto own = platform::processIdentity();
    const auto other = platform::putAccount(L"Other", false).sid;
    const std::pair<platform::Identity, bool> cases[] = {
        {platform::systemIdentity(), true},       {own, true},
        {{own.sid, own.session + 1, true}, true}, {{own.sid, own.session + 1, false}, false},
        {{other, own.session, false}, false},     {{other, own.session + 1, false}, false},
    };
    const auto& [who, isAdmitted] = cases[GENERATE(range(0, 6))];

    Server server(*platform, "Service_1");
    RawPeer peer(
        platform::pipePath("Service_1"), R"(
connection = connect()
connection.settimeout(20)
try:
    connection.sendall(frame("UnattendedUi"))
    say(len(receive(connection)))
except OSError:
    say(0)
)",
        std::string(platform::identityVariable) + "='" + platform::toText(who) + "' " + python.command());
    if (isAdmitted) {
        REQUIRE(server.events.waitFor(1) == Events{"target:UnattendedUi"});
        server.link(0).writeData("welcome");
    }
    CHECK(peer.readLine() == (isAdmitted ? "18" : "0"));
}

// Not a test, but the client process of the next test.
TEST_CASE("peer", "[.]") {
    const char* const name = std::getenv(serverVariable);
    if (!name) return;
    RunningPlatform platform;
    Inbox<std::string> events;
    const auto socket = platform->createIpcLocalSocket(name, "Service", nullptr);
    observe(*socket, events);
    waitUntil([&] { return socket->isConnected(); });
    socket->writeData("Friend");
    for (int i = 0; i < 1000; ++i) socket->writeData(std::to_string(i), i % 10 == 0);
    // Wait until the server has ended.
    events.waitForMatch([](const std::string& event) { return event == "disconnected:Service"; });
}

// Not a test, but the server process of the next test.
TEST_CASE("peer's service", "[.]") {
    if (!std::getenv("MACHINE_DIR")) return;
    // Do this before other threads exist, since they may read the environment.
    setenv(serverVariable, "Service_1", 1);
    RunningPlatform platform;
    Server server(*platform, "Service_1");
    const auto process = platform->createProcess(IProcess::ProcessType::Attached,
                                                 common::util::getModulePath().wstring(), L"", {L"peer"});
    process->setKeepAlive(false);
    process->startProcess(false);

    Events expected{"target:Friend"};
    for (int i = 0; i < 1000; ++i) expected.push_back("Friend says " + std::to_string(i));
    CHECK(server.events.waitFor(expected.size()) == expected);

    const std::string large(5'000'000, 'x');
    CHECK(server.link(0).writeData(large));
    process->killProcess();
    CHECK(server.events.waitFor(expected.size() + 1).back() == "disconnected:Friend");
    CHECK(process->waitForFinished(30'000));
}

TEST_CASE("Two processes exchange texts in order, and the death of one is noticed") {
    const TestMachine machine;
    // Both processes check each other, so both must be started on the same machine.
    CHECK(std::system(("'" + common::util::getModulePath().string() + "' \"peer's service\"").c_str()) == 0);
}

TEST_CASE("A socket tells how its attempts end, and connects again when it is asked to") {
    TestPlatform platform;
    Inbox<std::string> events;
    const auto socket = platform->createIpcLocalSocket("Service_1", "Service", nullptr);
    observe(*socket, events);
    waitUntil([&] { return !socket->isPending(); });
    CHECK_FALSE(socket->isConnected());
    CHECK_FALSE(socket->writeData("lost"));

    Server server(*platform, "Service_1");
    socket->connectSocket();
    waitUntil([&] { return socket->isConnected(); });
    CHECK(socket->isWritable());
    CHECK(events.waitForMatch([](const std::string& event) { return event == "target:Service"; }));

    socket->writeData("Friend", false);
    socket->writeData("message", true);
    CHECK(server.events.waitFor(2) == Events{"target:Friend", "Friend says message"});

    server.link(0).disable();
    socket->writeData("unheard", true);
    socket->disable();
    CHECK_FALSE(socket->isWritable());
    CHECK(socket->isConnected());
}

TEST_CASE("A client that connects just before its server is replaced reaches the next server") {
    TestPlatform platform;
    auto former = std::make_unique<Server>(*platform, "Service_1");
    const Server server(*platform, "Service_1");
    const auto client = platform->createIpcLocalSocket(
        "Service_1", "Service",
        [](IIpcLocalSocket* socket, const std::string&) { socket->writeData("Friend"); });
    waitUntil([&] { return client->isConnected(); });
    former.reset();
    waitUntil([&] {
        if (!client->isConnected()) client->connectSocket();
        return server.linkCount() > 0;
    });
    CHECK(server.linkCount() > 0);
}

TEST_CASE("No handler runs once its socket is released") {
    TestPlatform platform;
    Server server(*platform, "Service_1");
    for (std::size_t round = 0; round < 50; ++round) {
        const auto client = platform->createIpcLocalSocket("Service_1", "Service", nullptr);
        waitUntil([&] { return server.linkCount() > round; });
        // This object is deleted right after the release of the socket.
        auto calls = std::make_unique<std::atomic<int>>(0);
        client->setMessageHandler([&calls](auto&&...) { ++*calls; });
        for (int i = 0; i < 20; ++i) server.link(round).writeData("message", false);
        client->clearHandlers();
        calls.reset();
    }
}

TEST_CASE("Passwords in a message stay out of the log") {
    LogLines log;
    TestPlatform platform;
    Server server(*platform, "Service_1");
    const auto client = platform->createIpcLocalSocket("Service_1", "Service", nullptr);
    waitUntil([&] { return client->isConnected(); });
    client->writeData("Friend");
    client->writeData(R"({"user":"anna","inner":"{\"password\":\"secret\"}"})");
    server.events.waitFor(2);
    CHECK(log.waitFor("onReadyRead from: Friend"));
    CHECK(log.waitFor("anna"));
    CHECK(log.count("secret") == 0);
}
