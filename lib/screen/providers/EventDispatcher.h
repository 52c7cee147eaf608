#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <vector>

#include "screen/runtime/Thread.h"

enum QDMEventType { EventTypeResolutionChange };

// Reports events of the providers to its listeners, on a thread of its own.
class CQDMEventDispatcher {
public:
    using Milliseconds = std::chrono::milliseconds;

    CQDMEventDispatcher() { _thread.Start(); }
    ~CQDMEventDispatcher();

    // The callback is called after an event, but never before the pause since the last call is over. Without
    // an event, it is called after each interval. It must not use the dispatcher. A listener can have one
    // callback for each type.
    void Register(QDMEventType type, const void* listener, std::function<void()> callback,
                  Milliseconds interval = {}, Milliseconds pause = {});
    // After this, the callback is not called any more.
    void Unregister(QDMEventType type, const void* listener);
    void Post(QDMEventType type);

private:
    using Clock = std::chrono::steady_clock;

    struct Handler {
        QDMEventType type;
        const void* listener;
        std::function<void()> callback;
        Milliseconds interval;
        Milliseconds pause;
        Clock::time_point lastCall;
        bool hasEvent = false;

        // The time of the next call.
        Clock::time_point GetDueTime() const;
    };

    void run();
    std::vector<Handler>::iterator find(QDMEventType type, const void* listener);

    std::mutex _mutex;
    std::condition_variable _changed;
    std::vector<Handler> _handlers;
    bool _isStopping = false;
    CQDMThread _thread{"EventDispatcher",
                       [](void* dispatcher) { static_cast<CQDMEventDispatcher*>(dispatcher)->run(); }, this};
};
