#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>

#include <boost/signals2/signal.hpp>

#include "common/events/Event.h"

namespace common::events {

// Process-wide notifications that have no single owner. Subscribers run on the posting thread, before post
// returns.
class IEventBus {
public:
    using Callback = std::function<void(std::shared_ptr<BaseEvent>)>;
    // The subscriber keeps it and disconnects it when it goes away. Empty when subscribing failed.
    using Connection = boost::signals2::connection;

    virtual ~IEventBus() = default;

    virtual Connection subscribe(int type, Callback callback) = 0;
    // First delivers the last event of the type, if there was one.
    virtual Connection subscribeWithLastEvent(int type, Callback callback) = 0;
    // False when nobody has ever subscribed to the event's type; the event is then forgotten.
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

// A callback for the events of one class only.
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

// First delivers the last event of the class, if there was one.
template <class OneEvent, class Handler>
IEventBus::Connection subscribeWithLast(Handler handler) {
    return EventBus::instance().subscribeWithLastEvent(OneEvent::Type, callbackFor<OneEvent>(handler));
}

} // namespace common::events
