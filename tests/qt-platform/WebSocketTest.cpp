#include <catch2/catch.hpp>
#include <string>
#include <vector>

#include "NotingSocket.h"
#include "TestService.h"
#include "support/TestPlatform.h"

using Bytes = std::vector<std::uint8_t>;

namespace {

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
    socket->sendBinaryMessage({});
    socket->sendTextMessage("zwei ☂");
    CHECK(socket.next(3) == Events{"bytes one", "bytes ", "text zwei ☂"});
    CHECK(socket.answers == Events{"sent", "sent", "text sent"});
    socket->ping(bytes("there?"));
    CHECK(socket.next() == Events{"pong there?"});

    socket->close();
    socket->sendBinaryMessage(bytes("late"));
    socket->sendTextMessage("late");
    CHECK(socket.next() == Events{"disconnected"});
    socket->sendBinaryMessage({});
    CHECK(service.runUntil([&] { return socket.answers.size() == 6; }));
    CHECK(socket.answers == Events{"sent", "sent", "text sent", "not sent", "text not sent", "not sent"});

    // And again.
    socket->open(service.address());
    CHECK(socket.next() == Events{"connected"});
    service.closeLinks();
    CHECK(socket.next() == Events{"disconnected"});
}

TEST_CASE("Every attempt that fails and every closing has one end") {
    Service service;
    NotingSocket socket(service);
    const auto refused = Events{"ConnectionRefusedError", "disconnected"};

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
    socket->close();
    CHECK(socket.next() == Events{"disconnected"});

    socket->open(service.address());
    CHECK(socket.next() == Events{"connected"});
    service.crash();
    CHECK(socket.next() == Events{"disconnected"});
    socket->close();
    CHECK(socket.next() == Events{"disconnected"});
}
