#include "session/CustomersWindows.h"

#include <utility>

#include "common/events/SessionChangeEvent.h"
#include "system/SessionProcesses.h"
#include "system/Sessions.h"
#include "text/Text.h"

namespace solvane::service {
namespace {

using consent::Obstacle;

constexpr std::int64_t lookMs = 1000;

} // namespace

CustomersWindows::CustomersWindows(consent::TechnicianRights& rights, common::ITaskQueue& queue)
    : _rights(rights), _queue(queue) {
    _logonScreen.look();
    _sessionChanges =
        common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
            _logonScreen.onChange(event.change);
            look();
        });
    // The first look at the logon screen takes a while.
    _queue.push([this] { look(); });
}

void CustomersWindows::onLinkChanged() {
    // The windows may have crashed right after they had written a no to the disk.
    _rights.readWord();
    _areThere = false;
    look();
}

void CustomersWindows::onQuestions(bool areOpen) {
    _areThere = true;
    _rights.set(Obstacle::QuestionOpen, areOpen);
    look();
}

void CustomersWindows::look() {
    _rights.setCustomer(text::toUtf8(common::wts::GetServedUserName()));
    const bool areDue = !_areThere && !_logonScreen.isUserAway();
    const bool areMissed = areDue && common::wts::HasDesktop(common::wts::GetServedSession());
    _rights.set(Obstacle::NoWindows, areMissed);
    if (!_areThere) _rights.set(Obstacle::QuestionOpen, areMissed);
    // A desktop comes some time after its user has signed in.
    if (!areDue || areMissed || std::exchange(_isWaiting, true)) return;
    _queue.push(
        [this] {
            _isWaiting = false;
            look();
        },
        lookMs);
}

} // namespace solvane::service
