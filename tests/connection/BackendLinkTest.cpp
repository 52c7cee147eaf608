// The connection controller with a real WebSocket to the program that plays the servers.

#include <catch2/catch.hpp>
#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "common/logging/Logger.h"
#include "connection/ConnectionController.h"
#include "connection/WebSocketConnection.h"
#include "support/ManualTaskQueue.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"
#include "support/TestPlatform.h"

using common::Bytes;
using Events = std::vector<std::string>;

namespace {

// The test controls the clock, so it need not wait for the pauses between attempts.
struct Backend final : common::IConnectionControllerDelegate {
    Backend() {
        trustAuthority();
        auto ownQueue = std::make_unique<ManualTaskQueue>();
        queue = ownQueue.get();
        controller = std::make_unique<common::ConnectionController>(
            std::move(ownQueue),
            std::make_unique<common::WebSocketConnection>(
                *platform, std::make_unique<common::Logger>("WebSocketConnection")),
            std::make_unique<common::Logger>("ConnectionController"));
        controller->setDelegate(this);
    }

    // The next event that the owner of the link gets.
    std::string next() {
        platform.runUntil([&] {
            queue->settle();
            return !events.empty();
        });
        if (events.empty()) return "nothing";
        const auto event = events.front();
        events.erase(events.begin());
        return event;
    }
    void passBackoff() {
        CHECK(queue->nextDelay() >= 5000);
        queue->advance(queue->nextDelay());
    }

    void onConnected(const std::string& proxyHost, std::uint16_t, const std::wstring&,
                     const std::wstring&) override {
        events.push_back(proxyHost.empty() ? "connected" : "connected through a proxy");
    }
    void onDisconnected(bool willReconnect) override { events.push_back(willReconnect ? "lost" : "ended"); }
    void onMessage(const Bytes& message) override { events.push_back({message.begin(), message.end()}); }
    void onProxyAuthenticationRequired(const std::string&) override { events.push_back("password?"); }

    const StandIn service;
    TestPlatform platform;
    ManualTaskQueue* queue = nullptr;
    Events events;
    std::unique_ptr<common::ConnectionController> controller;
};

} // namespace

TEST_CASE("The link to the backend comes back from everything but its end") {
    Backend backend;
    const auto& service = backend.service;
    service.tell("echo");
    backend.controller->start(service.url());
    CHECK(backend.next() == "connected");
    std::vector<bool> sent;
    const auto note = [&](bool complete) { sent.push_back(complete); };
    backend.controller->sendMessage({'a'}, note);
    backend.controller->sendMessage({'b'}, note);
    CHECK(backend.next() == "a");
    CHECK(backend.next() == "b");
    CHECK(sent == std::vector{true, true});

    service.tell("answer 503");
    service.tell("cut");
    CHECK(backend.next() == "lost");
    for (const auto manner : {"answer 503", "answer 403", "refuse"}) {
        service.tell(manner);
        backend.passBackoff();
        CHECK(backend.next() == "lost");
    }
    service.tell("back");
    backend.passBackoff();
    CHECK(backend.next() == "connected");

    backend.controller->restart();
    CHECK(backend.next() == "lost");
    backend.passBackoff();
    CHECK(backend.next() == "connected");
    CHECK(service.links().size() == 1);

    backend.controller->stop();
    CHECK(backend.next() == "ended");
}

TEST_CASE("The pauses between attempts grow, whatever is in the way") {
    Backend backend;
    backend.service.tell("refuse");
    const bool isThereWay = GENERATE(true, false);
    backend.controller->start(isThereWay ? backend.service.url() : "https://nowhere.test");
    for (int attempt = 0; attempt < 5; ++attempt) {
        REQUIRE(backend.next() == "lost");
        backend.passBackoff();
    }
    REQUIRE(backend.next() == "lost");
    backend.queue->settle();
    CHECK(backend.queue->nextDelay() > 10'000);
}

TEST_CASE("The link is behind until the backend has a long message, and not for a short one") {
    Backend backend;
    backend.controller->start(backend.service.url());
    REQUIRE(backend.next() == "connected");
    CHECK_FALSE(backend.controller->isBehind());
    backend.service.tell("silent");
    backend.controller->sendMessage(Bytes(100), {});
    backend.queue->settle();
    CHECK_FALSE(backend.controller->isBehind());
    backend.controller->sendMessage(Bytes(10'000), {});
    backend.queue->settle();
    CHECK(backend.controller->isBehind());
    backend.service.tell("back");
    backend.platform.runUntil([&] { return !backend.controller->isBehind(); });
    CHECK_FALSE(backend.controller->isBehind());
}

TEST_CASE("The link waits for the proxy's password") {
    const auto proxy = startSquid("basic");
    setenv("https_proxy", ("http://127.0.0.1:" + std::to_string(proxy.port())).c_str(), 1);
    Backend backend;
    auto address = backend.service.url();
    address.replace(address.find("127.0.0.1"), 9, "service.test");

    backend.controller->start(address);
    CHECK(backend.next() == "password?");
    backend.controller->setProxyCredentials("127.0.0.1:" + std::to_string(proxy.port()), L"anna", L"geheim");
    backend.controller->start(address);
    CHECK(backend.next() == "connected through a proxy");
    backend.controller->restart();
    CHECK(backend.next() == "lost");
    backend.passBackoff();
    CHECK(backend.next() == "connected through a proxy");
    unsetenv("https_proxy");
}
