#include "screen/providers/EventDispatcher.h"

#include <algorithm>
#include <utility>

#include "screen/runtime/Log.h"

CQDMEventDispatcher::Clock::time_point CQDMEventDispatcher::Handler::GetDueTime() const {
    auto due = Clock::time_point::max();
    if (hasEvent) due = lastCall + pause;
    if (interval.count() > 0) due = std::min(due, lastCall + interval);
    return due;
}

CQDMEventDispatcher::~CQDMEventDispatcher() {
    const std::lock_guard lock(_mutex);
    _isStopping = true;
    _changed.notify_all();
}

std::vector<CQDMEventDispatcher::Handler>::iterator CQDMEventDispatcher::find(QDMEventType type,
                                                                              const void* listener) {
    return std::find_if(_handlers.begin(), _handlers.end(), [&](const Handler& handler) {
        return handler.type == type && handler.listener == listener;
    });
}

void CQDMEventDispatcher::Register(QDMEventType type, const void* listener, std::function<void()> callback,
                                   Milliseconds interval, Milliseconds pause) {
    const std::lock_guard lock(_mutex);
    if (find(type, listener) != _handlers.end()) {
        QDMLog(QDMLogLevel::Warning, "ScrSrv", "EventDispatcher",
               "Event Dispatcher Duplicated listener registration is not allowed!");
        return;
    }
    // The first call may happen at once.
    const auto lastCall = Clock::now() - std::max(interval, pause);
    _handlers.push_back({type, listener, std::move(callback), interval, pause, lastCall});
    _changed.notify_all();
}

void CQDMEventDispatcher::Unregister(QDMEventType type, const void* listener) {
    const std::lock_guard lock(_mutex);
    if (const auto handler = find(type, listener); handler != _handlers.end()) _handlers.erase(handler);
}

void CQDMEventDispatcher::Post(QDMEventType type) {
    const std::lock_guard lock(_mutex);
    for (auto& handler : _handlers) handler.hasEvent |= handler.type == type;
    _changed.notify_all();
}

void CQDMEventDispatcher::run() {
    std::unique_lock lock(_mutex);
    while (!_isStopping) {
        auto next = Clock::time_point::max();
        for (auto& handler : _handlers) {
            if (const auto now = Clock::now(); handler.GetDueTime() <= now) {
                handler.lastCall = now;
                handler.hasEvent = false;
                handler.callback();
            }
            next = std::min(next, handler.GetDueTime());
        }
        if (next == Clock::time_point::max()) {
            _changed.wait(lock);
        } else {
            _changed.wait_until(lock, next);
        }
    }
}
