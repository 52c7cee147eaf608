#include "common/events/EventBus.h"

#include <catch2/catch.hpp>
#include <future>
#include <vector>

#include "common/events/SessionChangeEvent.h"
#include "support/LogLines.h"

using common::SessionChangeEvent;
using common::events::BaseEvent;
using common::events::EventBus;
using common::events::IEventBus;

namespace {

// The bus is the process's own, so every test has an event type of its own.
template <int N>
struct Number final : common::events::Event<N> {
    explicit Number(int value) : value(value) {}
    const int value;
};

template <int N>
struct Subscriber {
    IEventBus::Callback callback = [this](std::shared_ptr<BaseEvent> event) {
        heard.push_back(static_cast<const Number<N>&>(*event).value);
    };
    std::vector<int> heard;
};

template <int N>
bool post(int value) {
    return EventBus::instance().post(std::make_shared<Number<N>>(value));
}

using Values = std::vector<int>;

} // namespace

TEST_CASE("a late subscriber can have the last event, once somebody had subscribed to its type") {
    auto& bus = EventBus::instance();
    Subscriber<100> first, plain, late;
    CHECK_FALSE(post<100>(1));
    const boost::signals2::scoped_connection connection = bus.subscribeWithLastEvent(100, first.callback);
    CHECK(first.heard.empty());

    CHECK(post<100>(2));
    CHECK(post<100>(3));
    CHECK(first.heard == Values{2, 3});
    const boost::signals2::scoped_connection plainConnection = bus.subscribe(100, plain.callback);
    const boost::signals2::scoped_connection lateConnection = bus.subscribeWithLastEvent(100, late.callback);
    CHECK(plain.heard.empty());
    CHECK(late.heard == Values{3});
}

TEST_CASE("a subscriber hears nothing after it has disconnected, nor of other types") {
    Subscriber<101> subscriber;
    auto connection = EventBus::instance().subscribe(101, subscriber.callback);
    post<101>(1);
    post<102>(2);
    connection.disconnect();
    CHECK(post<101>(3));
    CHECK(subscriber.heard == Values{1});
}

TEST_CASE("a callback may post") {
    auto& bus = EventBus::instance();
    Subscriber<103> subscriber;
    const boost::signals2::scoped_connection first = bus.subscribe(103, [](std::shared_ptr<BaseEvent> event) {
        if (static_cast<const Number<103>&>(*event).value == 1) post<103>(2);
    });
    const boost::signals2::scoped_connection second = bus.subscribe(103, subscriber.callback);
    post<103>(1);
    CHECK(subscriber.heard == Values{2, 1});
}

TEST_CASE("a subscriber that hangs does not block other threads for ever") {
    const LogLines log;
    std::promise<void> entered, release;
    const boost::signals2::scoped_connection connection =
        EventBus::instance().subscribe(104, [&](std::shared_ptr<BaseEvent>) {
            entered.set_value();
            release.get_future().wait();
        });
    auto hanging = std::async(std::launch::async, [] { return post<104>(1); });
    entered.get_future().wait();
    CHECK_FALSE(post<104>(2));
    CHECK_FALSE(EventBus::instance().subscribe(104, {}).connected());
    release.set_value();
    CHECK(hanging.get());
    CHECK(log.find("failed to post event, mutex lock can't be acquired in time").size() == 1);
    CHECK(log.find("failed to subscribe, mutex lock can't be acquired in time").size() == 1);
}

TEST_CASE("session changes have the names that logs show") {
    CHECK(std::string(toString(SessionChangeEvent::Locked)) == "Locked");
    CHECK(std::string(toString(SessionChangeEvent::SignedIn)) == "SignedIn");
    CHECK(std::string(toString(SessionChangeEvent::None)) == "None");
    CHECK(std::string(toString(SessionChangeEvent(9))) == "Unknown");
    CHECK(std::string(toString(SessionChangeEvent(-1))) == "Unknown");
}
