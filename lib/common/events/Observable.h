#pragma once

#include <functional>
#include <map>

namespace common {

// Any number of listeners, not owned. They are notified in the order of their addresses, whenever they came.
// Lives on its owner's thread.
template <typename T>
class Observable {
public:
    Observable() = default;
    Observable(const Observable&) = delete;
    Observable& operator=(const Observable&) = delete;
    virtual ~Observable() = default;

    void addObserver(T* observer) { _observers[observer] = State::Active; }

    // Holds at once, also for the notification that is under way: the observer may be destroyed afterwards.
    void removeObserver(T* observer) {
        const auto found = _observers.find(observer);
        if (found == _observers.end()) return;
        if (_notifying > 0) {
            found->second = State::Removed;
        } else {
            _observers.erase(found);
        }
    }

    template <typename Method, typename... Arguments>
    void notify(Method method, Arguments&&... arguments) {
        const NotifyGuard guard(*this);
        for (const auto& [observer, state] : _observers) {
            // The arguments go to every observer, so none may take them away.
            if (state == State::Active) std::invoke(method, observer, arguments...);
        }
    }

private:
    enum class State { Active, Removed };

    // Keeps the positions of all passes valid; the last one to end clears up.
    class NotifyGuard {
    public:
        explicit NotifyGuard(Observable& observable) : _observable(observable) { ++_observable._notifying; }
        NotifyGuard(const NotifyGuard&) = delete;
        NotifyGuard& operator=(const NotifyGuard&) = delete;
        ~NotifyGuard() {
            if (--_observable._notifying == 0) _observable.eraseRemoved();
        }

    private:
        Observable& _observable;
    };

    void eraseRemoved() {
        for (auto it = _observers.begin(); it != _observers.end();) {
            it = it->second == State::Removed ? _observers.erase(it) : std::next(it);
        }
    }

    std::map<T*, State, std::less<T*>> _observers;
    int _notifying = 0;
};

} // namespace common
