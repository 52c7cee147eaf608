#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>

#include <boost/signals2/signal.hpp>

#include "common/events/Event.h"

namespace common::events {

// Sends events within the process. Subscribers run on the thread that posts the event, before post() returns.
class IEventBus {
public:
    using Callback = std::function<void(std::shared_ptr<BaseEvent>)>;
    // A subscription ends with its connection. The connection is empty when the subscription failed.
    using Connection = boost::signals2::scoped_connection;

    virtual ~IEventBus() = default;

    virtual Connection subscribe(int type, Callback callback) = 0;
    // First calls the subscriber with the last event of the type.
    virtual Connection subscribeWithLastEvent(int type, Callback callback) = 0;
    // Returns false, and forgets the event, when there was never a subscriber for its type.
    virtual bool post(std::shared_ptr<BaseEvent> event) = 0;
};

class EventBus final : public IEventBus {
public:
    static EventBus& instance();

    Connection subscribe(int type, Callback callback) override;
    Connection subscribeWithLastEvent(int type, Callback callback) override;
    bool post(std::shared_ptr<BaseEvent> event) override;

private:
    using Signal = boost::signals2::signal<void(std::shared_ptr<BaseEvent>)>;

    EventBus() = default;
    std::unique_lock<std::recursive_timed_mutex> tryLock();

    std::map<int, Signal> _signals;
    std::map<int, std::shared_ptr<BaseEvent>> _lastEvents;
    std::recursive_timed_mutex _mutex;
};

// Subscribes a function to the events of one class.
template <class OneEvent, class Handler>
IEventBus::Callback callbackFor(Handler handler) {
    return
        [handler](const std::shared_ptr<BaseEvent>& event) { handler(static_cast<const OneEvent&>(*event)); };
}

// On the process's own bus: subscribeTo<NightFell>([](const NightFell& event) { ... }).
template <class OneEvent, class Handler>
IEventBus::Connection subscribeTo(Handler handler) {
    return EventBus::instance().subscribe(OneEvent::Type, callbackFor<OneEvent>(handler));
}

// First calls the function with the last event of the class.
template <class OneEvent, class Handler>
IEventBus::Connection subscribeWithLast(Handler handler) {
    return EventBus::instance().subscribeWithLastEvent(OneEvent::Type, callbackFor<OneEvent>(handler));
}

} // namespace common::events
