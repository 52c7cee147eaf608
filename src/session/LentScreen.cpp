#include "session/LentScreen.h"

#include <algorithm>

#include "common/Folders.h"
#include "synchapi.h"
#include "system/Commands.h"

namespace solvane::service {
namespace {

using namespace std::chrono_literals;

// A computer's domain may be slow. But the password may be an old one, too, and whoever touches the computer
// sign in with the new one.
constexpr std::uint64_t longestSignInMs = 300'000, longestSignInTouchedMs = 15'000;
// So long a client that ends waits for it.
constexpr std::uint64_t longestWaitMs = 20'000;
// Whoever goes on with the session after a crash has to come first.
constexpr auto longestSuccession = 40s, retryPause = 10s;

bool isClosed() {
    return isUserAway(common::util::getConsoleLogonState());
}

bool useTools(const wchar_t* order) {
    const auto command = common::util::makeToolsCommand(order, {});
    return !command.empty() && common::util::executeCommandInActiveSession(command);
}

} // namespace

LentScreen::LentScreen(common::ITaskQueue& queue, const std::filesystem::path& mark)
    : _queue(queue), _mark(mark), _since(_mark.tick()) {
    _changes = common::events::subscribeTo<common::events::LogonSessionChangeEvent>(
        [this](const auto& event) { heed(event.change); });
    // The computer has started since.
    if (!isLent()) {
        _mark.remove();
        return;
    }
    _isOpen = !isClosed();
    keepOpen(longestSuccession);
    follow();
}

std::filesystem::path LentScreen::markFile() {
    return common::util::getInstallation() / "screen-lent";
}

std::uint64_t LentScreen::lend() {
    _mark.set();
    _since = GetTickCount64();
    _isOpen = false;
    follow();
    return _since;
}

void LentScreen::giveBack() {
    _mark.remove();
    _since = 0;
}

bool LentScreen::isOpening() const {
    return isLent() && !_isOpen &&
           GetTickCount64() - _since < (isTouched() ? longestSignInTouchedMs : longestSignInMs);
}

void LentScreen::heed(Change change) {
    bool isOurs = isOpening();
    switch (change) {
        case Change::Unlocked:
        case Change::SignedIn:
            _isLocking = false;
            _isOpen = true;
            if (!isOurs) giveBack();
            break;
        case Change::Locked:
            isOurs = std::exchange(_isLocking, false);
            if (_isOpen) giveBack();
            break;
        // The logon screen goes when a desktop opens that waited behind it.
        case Change::SignedOut:
        case Change::ChangeSession:
            if (_isOpen) giveBack();
            break;
        default:
            return;
    }
    if (_listener.onChange) _listener.onChange(change, isOurs);
}

void LentScreen::follow() {
    if (std::exchange(_isFollowed, true)) return;
    _queue.push([this](bool& runAgain, std::uint32_t) { runAgain = _isFollowed = watch(); }, 1000);
}

bool LentScreen::watch() {
    for (auto job = _jobs.begin(); job != _jobs.end();) {
        if (job->second.wait_for(0s) != std::future_status::ready) {
            ++job;
            continue;
        }
        _isLocking &= job->second.get();
        if (_listener.onRestored) _listener.onRestored(job->first);
        job = _jobs.erase(job);
    }
    if (isLent() && !_isOpen && !isOpening()) giveBack();
    if (isLent() && _isOpen && _jobs.empty() && --_left <= 0) {
        if (_listener.onUnseen) _listener.onUnseen();
        close();
    }
    return isLent() || !_jobs.empty();
}

void LentScreen::close(bool isSignOut) {
    if (!isLent() && !isSignOut) return;
    // It may fail.
    keepOpen(retryPause);
    _isLocking = true;
    _logger.info(isSignOut ? "logout from station" : "locking station");
    const auto state = isSignOut ? State::Logon : State::Lock;
    _jobs.emplace_back(state, std::async(std::launch::async, &LentScreen::restore, this, state,
                                         isOpening() ? longestWaitMs : 0));
    follow();
}

bool LentScreen::restore(State state, std::uint64_t patience) {
    for (const auto start = GetTickCount64(); isClosed() && GetTickCount64() - start < patience;) Sleep(100);
    // An open document can prevent a sign-out.
    const bool isLocked = isClosed() || useTools(L"-Lock");
    const bool isDone = state == State::Lock ? isLocked : useTools(L"-Logoff");
    _logger.debug("Original state %s was applied with %s.", toString(state), isDone ? "success" : "error");
    return isDone;
}

} // namespace solvane::service
