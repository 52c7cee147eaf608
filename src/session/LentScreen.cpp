#include "session/LentScreen.h"

#include "common/Folders.h"
#include "synchapi.h"
#include "system/Commands.h"

namespace solvane::service {
namespace {

using namespace std::chrono_literals;

// A computer's domain may be slow. But the password may be an old one, too, and whoever touches the computer
// sign in with the new one.
constexpr std::uint64_t longestSignInMs = 300'000, longestSignInTouchedMs = 20'000;
// So long a client that is being removed waits for it: the process checker gives it a minute.
constexpr std::uint64_t longestWaitMs = 50'000;
// Whoever goes on with the session after a crash has to come first.
constexpr auto longestSuccession = 40s, retryPause = 10s;

bool isClosed() {
    return isUserAway(common::util::getConsoleLogonState());
}

} // namespace

LentScreen::LentScreen(common::ITaskQueue& queue, const std::filesystem::path& mark)
    : _queue(queue), _mark(mark), _since(_mark.tick()) {
    _changes = common::events::subscribeTo<common::events::LogonSessionChangeEvent>(
        [this](const auto& event) { heed(event.change); });
    if (!isLent()) {
        // The computer may have started since.
        giveBack();
        return;
    }
    _isOpen = !isClosed();
    keepOpen(longestSuccession);
    follow();
}

std::filesystem::path LentScreen::markFile() {
    return common::util::getModuleDirectory() / "screen-lent";
}

std::uint64_t LentScreen::lend() {
    _isSecond = isOpening();
    _mark.set();
    _since = GetTickCount64();
    _isOpen = _isUnwanted = false;
    follow();
    return _since;
}

bool LentScreen::cancel() {
    if (_isOpen || _isSecond) return false;
    giveBack();
    return true;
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
            // Nobody unlocks a screen that is open: this process has only heard late of it.
            isOurs |= isLent() && _isOpen;
            if (!isOurs) giveBack();
            _isOpen = true;
            _isLocking = false;
            if (isLent() && _isUnwanted) restore(State::Lock);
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

void LentScreen::keepOpen(std::chrono::seconds time) {
    if (!_isUnwanted) _left = static_cast<int>(time.count());
}

void LentScreen::close() {
    if (!isLent()) return;
    _isUnwanted = true;
    if (_isOpen) restore(State::Lock);
}

void LentScreen::finish() {
    if (!std::exchange(_isUnwanted, false)) return;
    const auto start = GetTickCount64();
    while (isOpening() && isClosed() && GetTickCount64() - start < longestWaitMs) Sleep(100);
    for (const auto& job : _jobs) job.second.wait();
    if (isLent() && !isClosed()) {
        begin(State::Lock);
        _jobs.back().second.wait();
    }
    // Nobody hears of the lock any more.
    if (!isOpening() && isClosed()) _mark.remove();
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
    if (isLent() && _isOpen && _jobs.empty() && --_left <= 0) restore(State::Lock);
    return isLent() || !_jobs.empty();
}

void LentScreen::restore(State state) {
    if (_listener.onClosing) _listener.onClosing();
    _isLocking = true;
    // It may fail.
    _left = retryPause.count();
    begin(state);
    follow();
}

void LentScreen::begin(State state) {
    _logger.info(state == State::Lock ? "locking station" : "logout from station");
    _jobs.emplace_back(state, std::async(std::launch::async, [this, state] { return useTools(state); }));
}

bool LentScreen::useTools(State state) {
    const auto use = [](const wchar_t* order) {
        const auto command = common::util::makeToolsCommand(order, {});
        return !command.empty() && common::util::executeCommandInActiveSession(command);
    };
    // An open document can prevent a sign-out.
    bool isDone = isClosed() || use(L"-Lock");
    if (state == State::Logon) isDone = use(L"-Logoff");
    _logger.debug("Original state %s was applied with %s.", toString(state), isDone ? "success" : "error");
    return isDone;
}

} // namespace solvane::service
