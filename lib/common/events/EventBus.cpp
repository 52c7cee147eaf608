#include "common/events/EventBus.h"

#include <chrono>

#include "common/logging/Logger.h"

using namespace std::chrono_literals;

namespace common::events {

// Never destroyed: static objects use it while the process exits.
EventBus& EventBus::instance() {
    static auto& bus = *new EventBus;
    return bus;
}

IEventBus::Connection EventBus::subscribe(int type, Callback callback) {
    const auto lock = tryLock();
    if (!lock) {
        Logger("EventBus").error("failed to subscribe, mutex lock can't be acquired in time");
        return {};
    }
    return _signals[type].connect(std::move(callback));
}

IEventBus::Connection EventBus::subscribeWithLastEvent(int type, Callback callback) {
    const auto lock = tryLock();
    if (!lock) {
        Logger("EventBus").error("failed to subscribe, mutex lock can't be acquired in time");
        return {};
    }
    const auto last = _lastEvents.find(type);
    if (last != _lastEvents.end()) callback(last->second);
    return subscribe(type, std::move(callback));
}

bool EventBus::post(std::shared_ptr<BaseEvent> event) {
    const auto lock = tryLock();
    if (!lock) {
        Logger("EventBus").error("failed to post event, mutex lock can't be acquired in time");
        return false;
    }
    const auto signal = _signals.find(event->type());
    if (signal == _signals.end()) return false;
    _lastEvents[event->type()] = event;
    signal->second(event);
    return true;
}

// The wait has an end: with a subscriber that hangs, other threads lose an event, and go on.
std::unique_lock<std::recursive_timed_mutex> EventBus::tryLock() {
    return std::unique_lock(_mutex, 2s);
}

} // namespace common::events
