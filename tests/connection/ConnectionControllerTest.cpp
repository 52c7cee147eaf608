#include "connection/ConnectionController.h"

#include <catch2/catch.hpp>

#include "common/logging/Logger.h"
#include "support/ManualTaskQueue.h"

using common::Bytes;
using Reason = common::IConnectionDelegate::DisconnectReason;

namespace {

// Stores the calls. It answers when the test says so.
class FakeConnection final : public common::IConnection {
public:
    struct Record {
        std::vector<std::string> urls;
        int disconnects = 0;
        Reason reason = Reason::ReconnectAfterBackoff;
        std::vector<Completion> sends;
        bool destroyed = false;
        common::IConnectionDelegate* delegate = nullptr;

        void lose() { delegate->onDisconnected(reason); }
    };

    explicit FakeConnection(Record& record) : _record(record) {}
    ~FakeConnection() override { _record.destroyed = true; }

    void setDelegate(common::IConnectionDelegate* delegate) override {
        _record.delegate = delegate;
        Delegate::setDelegate(delegate);
    }
    void setHeader(const std::string&, const std::string&) override {}
    void setProxyCredentials(const std::string&, const std::wstring&, const std::wstring&) override {}
    void connect(const std::string& url) override { _record.urls.push_back(url); }
    void disconnect() override { ++_record.disconnects; }
    void setDisconnectReason(Reason reason) override { _record.reason = reason; }
    void sendMessage(const Bytes&, Completion completion) override {
        _record.sends.push_back(std::move(completion));
    }

private:
    Record& _record;
};

struct Owner final : common::IConnectionControllerDelegate {
    void onConnected(const std::string&, std::uint16_t, const std::wstring&, const std::wstring&) override {
        events.push_back("connected");
    }
    void onDisconnected(bool willReconnect) override {
        events.push_back(willReconnect ? "disconnected, reconnecting" : "disconnected");
    }
    void onMessage(const Bytes& message) override { events.push_back({message.begin(), message.end()}); }
    void onProxyAuthenticationRequired(const std::string& proxy) override {
        events.push_back("proxy " + proxy);
    }

    std::vector<std::string> events;
};

struct Link {
    Link() {
        auto ownedQueue = std::make_unique<ManualTaskQueue>();
        queue = ownedQueue.get();
        controller = std::make_unique<common::ConnectionController>(
            std::move(ownedQueue), std::make_unique<FakeConnection>(connection),
            std::make_unique<common::Logger>("ConnectionController"));
        controller->setDelegate(&owner);
    }

    void connect() {
        controller->start("wss://a");
        queue->settle();
        connection.delegate->onConnected({}, 0, {}, {});
        queue->settle();
    }

    FakeConnection::Record connection;
    Owner owner;
    ManualTaskQueue* queue;
    std::unique_ptr<common::ConnectionController> controller;
};

using Events = std::vector<std::string>;

} // namespace

TEST_CASE("a lost link is started again, later with every failure") {
    Link link;
    link.connect();
    for (const int base : {5, 7, 9, 13, 21, 37, 60, 60}) {
        link.connection.lose();
        link.queue->settle();
        const auto delay = link.queue->nextDelay();
        CHECK(delay >= base * 1000);
        CHECK(delay <= base * 2000);
        link.queue->advance(delay);
    }
    CHECK(link.connection.urls == std::vector<std::string>(9, "wss://a"));

    link.controller->resetBackoff();
    link.connection.lose();
    link.queue->settle();
    CHECK(link.queue->nextDelay() <= 10'000);
}

// Agents use the same pauses as customers. This test fails when the pauses get too short for a thousand
// agents.
TEST_CASE(
    "A thousand agents that lose their servers together leave them time, and don't come back together") {
    constexpr int agents = 1000;
    std::map<std::int64_t, int> returnsBySecond;
    for (int i = 0; i < agents; ++i) {
        Link link;
        link.connect();
        link.connection.lose();
        link.queue->settle();
        ++returnsBySecond[link.queue->nextDelay() / 1000];
    }
    CHECK(returnsBySecond.begin()->first >= 5);
    for (const auto& [second, returns] : returnsBySecond) CHECK(returns < agents / 3);
}

TEST_CASE("a link that is restarted while it waits has one next start") {
    Link link;
    link.connect();
    link.connection.lose();
    link.queue->settle();
    for (int restart = 0; restart < 10; ++restart) {
        link.controller->restart();
        link.queue->settle();
        link.connection.lose();
        link.queue->settle();
    }
    // The servers refuse each attempt at once.
    const auto before = link.connection.urls.size();
    for (int second = 0; second < 600; ++second) {
        const auto attempts = link.connection.urls.size();
        link.queue->advance(1000);
        if (link.connection.urls.size() > attempts) link.connection.lose();
    }
    const auto attempts = link.connection.urls.size() - before;
    // The longest pauses take one to two minutes of these ten.
    CHECK(attempts >= 4);
    CHECK(attempts <= 10);
}

TEST_CASE("after five failures at the longest delay the secondary address gives way to the fallback") {
    Link link;
    link.connect();
    link.controller->setSecondaryAndFallbackUrls("wss://secondary", "wss://fallback");
    link.controller->restart();
    link.queue->settle();

    for (int attempt = 0; attempt < 13; ++attempt) {
        link.connection.lose();
        link.queue->settle();
        link.queue->advance(link.queue->nextDelay());
    }
    Events expected{"wss://a"};
    // The pauses grow for five attempts, and stay at the longest for five.
    expected.insert(expected.end(), 10, "wss://secondary");
    expected.insert(expected.end(), 3, "wss://fallback");
    CHECK(link.connection.urls == expected);
}

TEST_CASE("stop ends the link for good, whatever it is doing") {
    Link link;
    SECTION("before it was started") {
        link.controller->stop();
        link.queue->settle();
    }
    SECTION("while connecting, connected or restarting") {
        link.connect();
        if (GENERATE(false, true)) link.controller->restart();
        link.controller->stop();
        link.queue->settle();
        CHECK(link.connection.disconnects == 1);
        link.connection.lose();
        link.queue->settle();
    }
    SECTION("while a start is waiting") {
        link.connect();
        link.connection.lose();
        link.queue->settle();
        link.controller->stop();
        link.queue->settle();
    }
    CHECK(link.owner.events.back() == "disconnected");

    const auto attempts = link.connection.urls.size();
    link.controller->start("wss://b");
    link.queue->advance(300'000);
    CHECK(link.connection.urls.size() == attempts);
}

TEST_CASE("a proxy that wants credentials is reported once and nothing is tried until the owner acts") {
    Link link;
    link.controller->start("wss://a");
    link.queue->settle();
    link.connection.delegate->onProxyAuthenticationRequired("proxy:3128");
    link.connection.lose();
    link.queue->advance(300'000);
    CHECK(link.owner.events == Events{"proxy proxy:3128"});
    CHECK(link.connection.urls.size() == 1);

    link.controller->start("wss://a");
    link.queue->settle();
    CHECK(link.connection.urls.size() == 2);
}

TEST_CASE("a send is answered by the transport when connected and refused at once otherwise") {
    Link link;
    std::vector<bool> answers;
    const auto note = [&](bool sent) { answers.push_back(sent); };

    link.controller->sendMessage({1}, note);
    link.queue->settle();
    CHECK(answers == std::vector{false});

    link.connect();
    link.controller->sendMessage({1}, note);
    link.controller->sendMessage({2}, {});
    link.queue->settle();
    REQUIRE(link.connection.sends.size() == 2);
    link.connection.sends[0](true);
    CHECK(answers == std::vector{false, true});

    link.connection.delegate->onMessage({'h', 'i'});
    link.queue->settle();
    CHECK(link.owner.events.back() == "hi");
}

TEST_CASE("destroying the controller sends what waits, closes the connection and forgets a scheduled start") {
    Link link;
    link.connect();
    link.connection.lose();
    link.queue->settle();
    const auto told = link.owner.events.size();
    link.controller.reset();
    CHECK(link.connection.urls.size() == 1);
    CHECK(link.connection.disconnects == 1);
    CHECK(link.connection.destroyed);
    CHECK(link.owner.events.size() == told);
}
