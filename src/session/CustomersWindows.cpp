#include "session/CustomersWindows.h"

#include <utility>

#include "common/events/SessionChangeEvent.h"

namespace solvane::service {
namespace {

using common::SessionChangeEvent;

// Somebody who has just signed in may wait so long for a desktop.
constexpr std::int64_t longestAbsenceMs = 300'000;
// Windows that have crashed count again after so long: it takes seconds until it is noticed that they are
// gone, and those that crash at once could pause nothing meanwhile.
constexpr std::int64_t probationMs = 5000;

} // namespace

CustomersWindows::CustomersWindows(const ISessionParams& params, common::ITaskQueue& queue, Owner owner)
    : _params(params), _queue(queue), _owner(std::move(owner)) {
    if (!_params.hasCustomer()) return;
    _owner.onQuestions(true);
    _logonScreen.look();
    _sessionChanges =
        common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
            using State = LogonScreen::State;
            if (event.change == SessionChangeEvent::Locked) _logonScreen.set(State::Lock);
            if (event.change == SessionChangeEvent::SignedOut) _logonScreen.set(State::Logon);
            if (event.change == SessionChangeEvent::Unlocked || event.change == SessionChangeEvent::SignedIn)
                _logonScreen.set(State::None);
            look();
        });
}

void CustomersWindows::setLinked(bool areLinked) {
    const int link = ++_link;
    _areLinked = areLinked;
    if (!areLinked) {
        _wereLost = !_logonScreen.isUserAway();
        _mayAsk = true;
    }
    look();
    if (!areLinked || !_wereLost) return;
    _queue.push(
        [this, link](bool&, std::uint32_t) {
            if (link != _link) return;
            _wereLost = false;
            look();
        },
        probationMs);
}

void CustomersWindows::setQuestions(bool areOpen) {
    _mayAsk = areOpen;
    look();
}

void CustomersWindows::look() {
    if (!_params.hasCustomer()) return;
    const bool isUserAway = _logonScreen.isUserAway();
    _owner.onQuestions(_mayAsk && (_areLinked || !isUserAway));
    const bool areThere = (_areLinked && !_wereLost) || isUserAway;
    if (std::exchange(_areThere, areThere) == areThere) return;
    _owner.onChange(areThere);
    const int absence = ++_absence;
    if (areThere) return;
    _queue.push(
        [this, absence](bool&, std::uint32_t) {
            if (absence == _absence) _owner.onGone();
        },
        longestAbsenceMs);
}

} // namespace solvane::service
