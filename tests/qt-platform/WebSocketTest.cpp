/*
 * Drives a client WebSocket against a real server and compares what it reports with lists of
 * expected events. NotingSocket turns the socket's calls into strings: next() returns the events,
 * and answers collects the result of each send. The socket's calls arrive while the test waits in
 * next() or runUntil(), so a test that sleeps plays an owner who is too busy to read.
 */
#include <catch2/catch.hpp>
#include <string>
#include <thread>
#include <vector>

#include "NotingSocket.h"
#include "TestService.h"
#include "support/LogLines.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

using Bytes = std::vector<std::uint8_t>;

namespace {

// The bases are constructed in this order, so the platform exists before the service starts, and
// is destroyed after it.
struct Service : TestPlatform, TestService {};

Bytes bytes(const std::string& text) {
    return {text.begin(), text.end()};
}

} // namespace

TEST_CASE("Messages go both ways over TLS, and every one is answered") {
    Service service;
    NotingSocket socket(service);
    socket->open(service.address());
    CHECK(socket.next() == Events{"connected"});

    socket->sendBinaryMessage(bytes("one"));
    // An empty message is a message too: it is echoed and answered like the others.
    socket->sendBinaryMessage({});
    socket->sendTextMessage("zwei ☂");
    CHECK(socket.next(3) == Events{"bytes one", "bytes ", "text zwei ☂"});
    CHECK(socket.answers == Events{"sent", "sent", "text sent"});
    socket->ping(bytes("there?"));
    CHECK(socket.next() == Events{"pong there?"});

    // From here on sends must fail, but not silently. The three messages after close() bring the
    // answers from three to six, whether they are sent before or after the disconnected event.
    socket->close();
    socket->sendBinaryMessage(bytes("late"));
    socket->sendTextMessage("late");
    CHECK(socket.next() == Events{"disconnected"});
    socket->sendBinaryMessage({});
    CHECK(service.runUntil([&] { return socket.answers.size() == 6; }));
    CHECK(socket.answers == Events{"sent", "sent", "text sent", "not sent", "text not sent", "not sent"});

    // The socket can connect again.
    socket->open(service.address());
    CHECK(socket.next() == Events{"connected"});
    service.closeLinks();
    CHECK(socket.next() == Events{"disconnected"});
}

TEST_CASE("A server is read only as fast as the owner deals with what it says") {
    Service service;
    NotingSocket socket(service);
    socket->open(service.address());
    CHECK(socket.next() == Events{"connected"});
    int received = 0;
    // Echoes are now counted instead of noted, which leaves the pong as the only event for next()
    // below.
    socket->setBinaryMessageReceivedHandler([&](const Bytes&) { ++received; });

    // Meanwhile the main thread has other work.
    constexpr int size = 1000;
    constexpr int count = 100'000;
    service.server().send(QByteArray(size, 'x'), count);
    std::this_thread::sleep_for(std::chrono::seconds(2));
    // The server has sent 1000 * 100,000 bytes, that is 100 million. More than 50 million must
    // still wait on its side, or the client has piled them up in its own memory.
    CHECK(service.server().unread() > size * count / 2);

    // Then all messages arrive, and the socket can still send.
    CHECK(service.runUntil([&] { return received > 1000; }));
    // Sent while most of the messages are still on their way, to show that reading does not block
    // writing.
    socket->ping(bytes("there?"));
    CHECK(service.runUntil([&] { return received == count; }));
    CHECK(socket.next() == Events{"pong there?"});

    SECTION("an owner without handlers does not wait for the rest") {
        // With the second batch the total would be 200,000. The socket is closed soon after
        // 101,000, while plenty is still to come.
        service.server().send(QByteArray(size, 'x'), count);
        CHECK(service.runUntil([&] { return received > count + 1000; }));
        socket->close();
        CHECK(socket.next() == Events{"disconnected"});
        // Messages that had not been delivered when the socket closed are dropped.
        CHECK(received < 2 * count);
    }
    SECTION("a released socket does not wait either") {
        service.server().send(QByteArray(size, 'x'), count);
        CHECK(service.runUntil([&] { return received > count + 1000; }));
        socket.socket.reset();
        // The server's buffers can only empty once the link is gone or its data has been read, so
        // a link that stayed open and unread would fail here.
        CHECK(service.runUntil([&] { return service.server().unread() == 0; }));
    }
}

TEST_CASE("Every attempt that fails and every closing has one end") {
    Service service;
    NotingSocket socket(service);
    // An HTTP refusal by nginx and a port without a listener look the same to the owner: one
    // error, then one end.
    const auto refused = Events{"ConnectionRefusedError", "disconnected"};

    // Even a socket that was never opened answers close() with an end, so an owner can always wait
    // for it.
    socket->close();
    CHECK(socket.next() == Events{"disconnected"});
    for (const auto& address :
         {service.address("/403"), service.address("/503"), std::string("wss://127.0.0.1:1/")}) {
        socket->open(address);
        CHECK(socket.next(2) == refused);
    }
    socket->open("wss://nowhere.invalid/");
    CHECK(socket.next(2) == Events{"HostNotFoundError", "disconnected"});
    socket->open("");
    CHECK(socket.next(2) == refused);

    socket->open(service.address());
    // Closing during the attempt gives neither a connected event nor an error, just the end.
    socket->close();
    CHECK(socket.next() == Events{"disconnected"});

    socket->open(service.address());
    CHECK(socket.next() == Events{"connected"});
    // A link that breaks after it was established reports no error. The close() that follows gets
    // an end of its own, although the link is already gone.
    service.crash();
    CHECK(socket.next() == Events{"disconnected"});
    socket->close();
    CHECK(socket.next() == Events{"disconnected"});
}

TEST_CASE("A link can be closed though the other side has gone silent") {
    Service service;
    NotingSocket socket(service);
    socket->open(service.address());
    CHECK(socket.next() == Events{"connected"});
    // A frozen nginx keeps the connection but reads nothing. The message therefore stays stuck in
    // the client and no closing handshake comes back, so close() has to finish without the other
    // side.
    service.freeze();
    // This is more than the system stores for a program that does not read.
    socket->sendBinaryMessage(Bytes(15'000'000));
    socket->close();
    CHECK(socket.next() == Events{"disconnected"});
}

TEST_CASE("A server that can't prove who it is gets no link, unless its flaw is listed") {
    using Code = SslError::ErrorCode;
    TestPlatform platform;
    trustAuthority();
    const auto server = startTlsServer("stranger");
    const auto address = "wss://localhost:" + std::to_string(server.port());
    NotingSocket socket(platform);
    socket->open(address);
    CHECK(socket.next(3) == Events{"TLS 22", "SslHandshakeFailedError", "disconnected"});
    // After the TLS handshake, the server turns out not to speak WebSocket.
    socket->ignoreSslErrors({Code::HostNameMismatch});
    socket->open(address);
    CHECK(socket.next(2) == Events{"ConnectionRefusedError", "disconnected"});
}

TEST_CASE("The monitoring hears of every link, and the log of no secret") {
    const LogLines log;
    Service service;
    NotingSocket socket(service);
    // The header and the address carry the same secret. nginx refuses the path without the header,
    // so the connected event proves that it was sent, while the log may show its name but not its
    // value.
    socket->setHeader("Authorization", "Bearer geheim");
    socket->open(service.address("/private/?token=geheim"));
    CHECK(socket.next() == Events{"connected"});
    socket->close();
    CHECK(socket.next() == Events{"disconnected"});
    CHECK(log.count("tag=websocket-connected, ") == 1);
    CHECK(log.count("tag=websocket-disconnected, error=\"UnknownSocketError\"") == 1);
    CHECK(log.count("Name: Authorization") == 1);
    CHECK(log.count("geheim") == 0);
}

TEST_CASE("Calls for old handlers don't reach new ones") {
    TestPlatform platform;
    NotingSocket socket(platform);
    // Without a link, this send and close still owe the old handlers an answer and an end. They
    // are reset before either is delivered, so the new handlers must see only the second pair: one
    // answer and one "new".
    socket->sendTextMessage("to nobody");
    socket->close();
    socket->resetHandlers();
    int answers = 0;
    socket->setTextMessageSentHandler([&](bool) { ++answers; });
    socket->setDisconnectedHandler([&] { socket.events.push_back("new"); });
    socket->sendTextMessage("to nobody");
    socket->close();
    CHECK(socket.next() == Events{"new"});
    CHECK(answers == 1);
}

TEST_CASE("An owner may let go of its socket while it is called") {
    Service service;
    NotingSocket socket(service);
    bool isConnected = false;
    socket->setConnectedHandler([&](auto&&...) {
        // Destroys the socket from inside its own call. The flag is set afterwards, so it also
        // shows that the handler ran to its end.
        socket.socket.reset();
        isConnected = true;
    });
    socket->open(service.address());
    CHECK(service.runUntil([&] { return isConnected; }));
    CHECK(socket.next(0).empty());
}
