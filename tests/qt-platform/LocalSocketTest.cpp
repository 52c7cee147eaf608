#include <catch2/catch.hpp>
#include <chrono>
#include <filesystem>
#include <optional>
#include <string>

#include "platform/state/PipePath.h"
#include "support/Anybody.h"
#include "support/Inbox.h"
#include "support/LogLines.h"
#include "support/RawPeer.h"
#include "support/TestPlatform.h"

namespace {

using Messages = std::vector<std::string>;

template <typename Socket>
void collect(Socket& socket, Inbox<std::string>& inbox) {
    socket->setMessageHandler([&inbox](const std::string& message) { inbox.put(message); });
}

Messages numbered(int count, const std::string& prefix = "") {
    Messages messages;
    for (int i = 0; i < count; ++i) messages.push_back(prefix + std::to_string(i));
    return messages;
}

} // namespace

TEST_CASE("A message has the agreed form on the wire, and arrives whole however it was cut") {
    TestPlatform platform;
    RawPeer server(platform::pipePath("raw"), R"(
connection, _ = listen().accept()
say(receive(connection).hex())
say(receive(connection).hex())
for part in (b"\0", b"\0\0", b"\4\0", b"a\0", b"b"): # one message in five pieces
    connection.sendall(part)
    time.sleep(0.05)
connection.sendall(frame("one") + frame("") + struct.pack(">I", 0xFFFFFFFF) + frame("two \U0001F600")) # in one piece
receive(connection)
)");
    REQUIRE(server.readLine() == "listening");

    Inbox<std::string> inbox;
    const auto socket = platform->createLocalSocket(anybody);
    collect(socket, inbox);
    socket->connectSocket("raw");
    socket->writeData("ab");
    socket->writeData("");

    CHECK(server.readLine() == "0000000400610062");
    CHECK(server.readLine() == "00000000");
    CHECK(inbox.waitFor(3) == Messages{"ab", "one", "two \U0001F600"});
}

TEST_CASE("A hostile client loses its connection, and the server keeps serving") {
    const auto* const length = GENERATE("0x00000003", "0xFFFFFFFE");
    TestPlatform platform;
    Inbox<std::string> inbox;
    const auto server = platform->createLocalSocketServer("server", anybody);
    collect(server, inbox);
    const auto friendly = platform->createLocalSocket(anybody);
    friendly->connectSocket("server");
    friendly->writeData("first");
    inbox.waitFor(1);

    RawPeer hostile(platform::pipePath("server"),
                    "connection = connect()\n"
                    "connection.sendall(frame(\"fine\") + struct.pack(\">I\", " +
                        std::string(length) + "))\nsay(len(connection.recv(1)))");
    CHECK(hostile.readLine() == "0");
    friendly->writeData("last");
    CHECK(inbox.waitFor(3) == Messages{"first", "fine", "last"});
}

TEST_CASE("What is written before the server exists or while it is gone arrives later, in order") {
    LogLines log;
    TestPlatform platform;
    const auto socket = platform->createLocalSocket(anybody);
    socket->connectSocket("late");

    for (int run = 1; run <= 2; ++run) {
        auto expected = numbered(500, "waiting ");
        for (const auto& message : expected) socket->writeData(message);
        Inbox<std::string> inbox;
        auto server = platform->createLocalSocketServer("late", anybody);
        collect(server, inbox);
        // These messages must not arrive before the waiting ones.
        for (const auto& message : numbered(500, "new ")) {
            socket->writeData(message);
            expected.push_back(message);
        }
        CHECK(inbox.waitFor(1000) == expected);
        server.reset();
        REQUIRE(log.waitFor("Disconnected local socket:"));
    }
}

TEST_CASE("What a server has not taken before it dies goes to the next one") {
    TestPlatform platform;
    const auto path = platform::pipePath("dying");
    const auto socket = platform->createLocalSocket(anybody);
    RawPeer dying(path, "connection, _ = listen().accept()\nreceive(connection)\nos.remove(path)");
    REQUIRE(dying.readLine() == "listening");
    socket->connectSocket("dying");
    const auto messages = numbered(1000, std::string(10'000, ' '));
    for (const auto& message : messages) socket->writeData(message);
    REQUIRE(dying.readLine().empty());

    Inbox<std::string> inbox;
    const auto next = platform->createLocalSocketServer("dying", anybody);
    collect(next, inbox);
    REQUIRE(inbox.waitForMatch([&](const auto& message) { return message == messages.back(); }));
    // Only messages that were already sent are lost with the first server.
    const auto arrived = inbox.values();
    CHECK(arrived.size() > 900);
    CHECK(arrived == Messages(messages.end() - static_cast<std::ptrdiff_t>(arrived.size()), messages.end()));
}

// Otherwise the server could not find out which program has sent the message.
TEST_CASE("A process does not end before a busy server has read what it wrote") {
    const bool isClosed = GENERATE(false, true);
    std::optional<TestPlatform> platform(std::in_place);
    RawPeer server(platform::pipePath("busy"),
                   "server = listen()\ntime.sleep(0.5)\nsay(receive(server.accept()[0]).hex())");
    REQUIRE(server.readLine() == "listening");
    const auto start = std::chrono::steady_clock::now();
    auto socket = (*platform)->createLocalSocket(anybody);
    socket->connectSocket("busy");
    socket->writeData("a");
    if (isClosed) socket->disconnectSocket();
    socket.reset();
    platform.reset();
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    CHECK(taken.count() > 0.3);
    CHECK(server.readLine() == "000000020061");
}

TEST_CASE("A server answers all its clients") {
    TestPlatform platform;
    Inbox<std::string> heard;
    const auto server = platform->createLocalSocketServer("server", anybody);
    collect(server, heard);
    Inbox<std::string> answers[2];
    QtOwned<ILocalSocket> clients[2];
    for (int i = 0; i < 2; ++i) {
        clients[i] = platform->createLocalSocket(anybody);
        collect(clients[i], answers[i]);
        clients[i]->connectSocket("server");
        clients[i]->writeData("hello");
    }
    heard.waitFor(2);
    server->writeData("answer");
    for (const auto& inbox : answers) CHECK(inbox.waitFor(1) == Messages{"answer"});
}

TEST_CASE("A name belongs to its server for as long as that lives, and no longer") {
    TestPlatform platform;
    const auto path = platform::pipePath("name");
    Inbox<std::string> inbox;
    const auto socket = platform->createLocalSocket(anybody);

    SECTION("a living server keeps it") {
        LogLines log;
        RawPeer living(path, R"(
server = listen()
text = b""
while not text: # who only looks whether the server lives says nothing
    connection, _ = server.accept()
    text = receive(connection)
say(text.hex())
)");
        REQUIRE(living.readLine() == "listening");
        const auto second = platform->createLocalSocketServer("name", anybody);
        collect(second, inbox);
        REQUIRE(log.waitFor("Failed to start socket server listening for the second time"));
        socket->connectSocket("name");
        socket->writeData("ab");
        CHECK(living.readLine() == "0000000400610062");
        CHECK(inbox.values().empty());
    }
    SECTION("what a killed one left is cleared away") {
        RawPeer killed(path, "listen()\nos.kill(os.getpid(), 9)");
        REQUIRE(killed.readLine() == "listening");
        killed.readLine();
        REQUIRE(std::filesystem::exists(path));

        const auto server = platform->createLocalSocketServer("name", anybody);
        collect(server, inbox);
        socket->connectSocket("name");
        socket->writeData("heard");
        CHECK(inbox.waitFor(1) == Messages{"heard"});
    }
}
