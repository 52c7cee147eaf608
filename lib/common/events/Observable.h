#pragma once

#include <functional>
#include <map>

namespace common {

// Keeps any number of listeners, without owning them. Calls them in the order of their addresses. Use it on
// its owner's thread only.
template <typename T>
class Observable {
public:
    Observable() = default;
    Observable(const Observable&) = delete;
    Observable& operator=(const Observable&) = delete;
    virtual ~Observable() = default;

    void addObserver(T* observer) { _observers[observer] = State::Active; }

    // Also ends the calls of a notification that is under way: the observer may be destroyed afterwards.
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
            // All observers get the same arguments, so none may move them away.
            if (state == State::Active) std::invoke(method, observer, arguments...);
        }
    }

private:
    enum class State { Active, Removed };

    // Removed observers stay in the map while notifications are under way. The end of the last one erases
    // them.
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
