#pragma once

#include <future>

#include "common/events/SessionChangeEvent.h"
#include "system/Users.h"

namespace solvane::service {

// Whether the computer's logon screen is up. Lives on the main thread.
class LogonScreen {
public:
    using State = common::util::WindowStationState;

    // Looks on another thread, since it has to go through all processes.
    void look() { _look = std::async(std::launch::async, common::util::getConsoleLogonState); }
    // The event is newer than the last look.
    void onChange(common::SessionChangeEvent change) {
        using Change = common::SessionChangeEvent;
        if (change == Change::Locked) set(State::Lock);
        if (change == Change::SignedOut) set(State::Logon);
        if (change == Change::Unlocked || change == Change::SignedIn) set(State::None);
    }

    State state() {
        if (_look.valid()) _state = _look.get();
        return _state;
    }
    bool isUserAway() { return common::util::isUserAway(state()); }

private:
    void set(State state) {
        _look = {};
        _state = state;
    }

    State _state = State::Unknown;
    std::future<State> _look;
};

} // namespace solvane::service
