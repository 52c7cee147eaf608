#include "common/events/Observable.h"

#include <catch2/catch.hpp>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "common/events/Delegate.h"
#include "common/events/Stoppable.h"
#include "support/LogLines.h"

namespace {

struct Observer {
    void onText(const std::string& text) {
        heard.push_back(text);
        if (reaction) reaction();
    }

    std::vector<std::string> heard;
    std::function<void()> reaction;
};

using Texts = std::vector<std::string>;

} // namespace

TEST_CASE("observers are notified in the order of their addresses") {
    common::Observable<Observer> observable;
    Observer observers[2];
    Texts order;
    observers[0].reaction = [&] { order.push_back("lower"); };
    observers[1].reaction = [&] { order.push_back("higher"); };
    observable.addObserver(&observers[1]);
    observable.addObserver(&observers[0]);
    observable.addObserver(&observers[0]);
    observable.notify(&Observer::onText, "a");
    CHECK(order == Texts{"lower", "higher"});
}

TEST_CASE("an observer may leave, take another along and come back during a notification") {
    common::Observable<Observer> observable;
    Observer first[2];
    auto* const leaving = &first[0];
    auto* const removed = &first[1];
    observable.addObserver(leaving);
    observable.addObserver(removed);
    leaving->reaction = [&] {
        observable.removeObserver(leaving);
        observable.removeObserver(removed);
        observable.notify(&Observer::onText, "nested");
    };
    observable.notify(&Observer::onText, "a");
    observable.notify(&Observer::onText, "b");
    CHECK(leaving->heard == Texts{"a"});
    CHECK(removed->heard.empty());

    leaving->reaction = [&] {
        observable.removeObserver(leaving);
        observable.addObserver(leaving);
    };
    observable.addObserver(leaving);
    observable.notify(&Observer::onText, "c");
    observable.notify(&Observer::onText, "d");
    CHECK(leaving->heard == Texts{"a", "c", "d"});
}

TEST_CASE("replacing a delegate is reported, clearing it is not") {
    const LogLines log;
    common::Delegate<Observer> owner;
    Observer a, b;
    owner.setDelegate(&a);
    owner.setDelegate(nullptr);
    CHECK_FALSE(owner.hasDelegate());
    owner.setDelegate(&a);
    CHECK(log.find("Don't replace delegate").empty());
    owner.setDelegate(&b);
    CHECK(owner.delegate() == &b);
    CHECK(log.find("Assertion failed:(!hasDelegate()) with message: \"Don't replace delegate\"").size() == 1);
}

TEST_CASE("only the first stop counts") {
    common::Stoppable stoppable;
    CHECK_FALSE(stoppable.isStopped());
    CHECK(stoppable.stop());
    CHECK_FALSE(stoppable.stop());
    CHECK(stoppable.isStopped());
}
