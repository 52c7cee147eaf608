#include <catch2/catch.hpp>
#include <cstdlib>
#include <string>
#include <vector>

#include "EchoServer.h"
#include "support/LogLines.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

using namespace std::chrono_literals;
using Bytes = std::vector<std::uint8_t>;
using Events = std::vector<std::string>;

namespace {

// A WebSocket that notes what it tells.
struct Socket {
    explicit Socket(TestPlatform& platform) : platform(platform), socket(platform->createWebSocket()) {
        const auto note = [this](const std::string& event) { events.push_back(event); };
        socket->setConnectedHandler([=](const std::string& host, auto port, const auto&, const auto&) {
            note(host.empty() ? "connected" : "connected through " + host + ":" + std::to_string(port));
        });
        socket->setDisconnectedHandler([=] { note("disconnected"); });
        socket->setErrorHandler([=](auto error) { note(toString(error)); });
        socket->setSslErrorsHandler([=](const auto& codes) {
            for (const auto code : codes) note("TLS " + std::to_string(static_cast<int>(code)));
        });
        socket->setBinaryMessageReceivedHandler(
            [=](const Bytes& message) { note("bytes " + std::string(message.begin(), message.end())); });
        socket->setTextMessageReceivedHandler([=](const std::string& text) { note("text " + text); });
        socket->setBinaryMessageSentHandler([=](bool complete) { note(complete ? "sent" : "not sent"); });
        socket->setTextMessageSentHandler(
            [=](bool complete) { note(complete ? "text sent" : "text not sent"); });
        socket->setPongHandler(
            [=](auto, const Bytes& payload) { note("pong " + std::string(payload.begin(), payload.end())); });
        socket->setProxyAuthenticationRequiredHandler([=](const std::string& host, auto port) {
            note("proxy " + host + ":" + std::to_string(port) + " asks");
        });
    }
    IWebSocket* operator->() const { return socket.get(); }

    // What is told until there are so many events, and shortly after.
    Events next(std::size_t count = 1) {
        platform.runUntil([&] { return events.size() >= count; });
        platform.runUntil([] { return false; }, 50ms);
        return std::exchange(events, {});
    }

    TestPlatform& platform;
    Events events;
    QtOwned<IWebSocket> socket;
};

// The service: nginx with TLS in front of a WebSocket server, on a machine that trusts it.
struct Service {
    Service() {
        const auto trust = TOOLS_DIRECTORY "/machine trust " + authorityFile("authority.crt");
        REQUIRE(std::system(trust.c_str()) == 0);
    }
    std::string address(const std::string& path = "/") const {
        return "https://localhost:" + std::to_string(nginx->port()) + path;
    }

    TestPlatform platform;
    EchoServer server;
    std::unique_ptr<ServerProcess> nginx{new ServerProcess(startNginx(R"(
        location / {
            proxy_pass http://127.0.0.1:)" + std::to_string(server.port()) +
                                                                      R"(;
            proxy_http_version 1.1;
            proxy_set_header Upgrade $http_upgrade;
            proxy_set_header Connection upgrade;
        }
        location /403 { return 403; }
        location /503 { return 503; }
    )"))};
};

Bytes bytes(const std::string& text) {
    return {text.begin(), text.end()};
}

} // namespace

TEST_CASE("Messages go both ways over TLS, and every one is answered") {
    Service service;
    Socket socket(service.platform);
    socket->open(service.address());
    CHECK(socket.next() == Events{"connected"});

    socket->sendBinaryMessage(bytes("one"));
    socket->sendBinaryMessage({});
    socket->sendTextMessage("zwei ☂");
    CHECK(socket.next(6) == Events{"sent", "sent", "text sent", "bytes one", "bytes ", "text zwei ☂"});
    socket->ping(bytes("there?"));
    CHECK(socket.next() == Events{"pong there?"});

    socket->close();
    socket->sendBinaryMessage(bytes("late"));
    socket->sendTextMessage("late");
    CHECK_THAT(socket.next(3), Catch::UnorderedEquals(Events{"disconnected", "not sent", "text not sent"}));
    socket->sendBinaryMessage({});
    CHECK(socket.next() == Events{"not sent"});

    // And again.
    socket->open(service.address());
    CHECK(socket.next() == Events{"connected"});
    service.server.closeLinks();
    CHECK(socket.next() == Events{"disconnected"});
}

TEST_CASE("Every attempt that fails and every closing has one end") {
    Service service;
    Socket socket(service.platform);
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
    service.nginx.reset();
    CHECK(socket.next() == Events{"disconnected"});
    socket->close();
    CHECK(socket.next() == Events{"disconnected"});
}
