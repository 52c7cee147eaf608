#include "session/CustomersWindows.h"

#include <algorithm>
#include <utility>

#include "common/Folders.h"
#include "common/events/SessionChangeEvent.h"
#include "system/SessionProcesses.h"
#include "system/Sessions.h"
#include "text/Text.h"

namespace solvane::service {
namespace {

using consent::Obstacle;
using consent::Question;

// In seconds. Somebody who has just signed in may wait so long for a desktop.
constexpr int longestAbsence = 300;
// Signs of life, one a second: the time to see the bar and to click on it, however short a session is, and
// however often windows are ended or the screen is locked.
constexpr int signsToPause = 3;
// By then the system, too, says of a window that it does not answer. A busy computer needs its time, also for
// a sign or two.
constexpr int longestSilence = 5, longestHang = 30, missedSigns = 3;

// Whose hands have rested for so long, in milliseconds, may have left the question.
constexpr std::uint64_t leaveMs = 60'000;
// Before this process nobody has looked.
const std::uint64_t firstLook = GetTickCount64();

} // namespace

CustomersWindows::CustomersWindows(consent::TechnicianRights& rights, bool hasCustomer,
                                   common::ITaskQueue& queue, std::filesystem::path signs,
                                   std::function<void()> onGone, std::function<void()> onHanging)
    : _rights(rights),
      _hasCustomer(hasCustomer),
      _areNeeded(hasCustomer),
      _signFile(std::move(signs)),
      _onGone(std::move(onGone)),
      _onHanging(std::move(onHanging)),
      _formerSign(_signFile.tick()),
      _lastSign(_formerSign) {
    _logonScreen.look();
    // Who has begun the session answers; at a computer that nobody has to sit at, they may just leave.
    _rights.setHands([this] {
        const auto lastTouch = _hand.GetLastLocalTick();
        return _hasCustomer ? lastTouch > _unasked
                            : GetTickCount64() - std::max(lastTouch, firstLook) < leaveMs;
    });
    _sessionChanges =
        common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
            using Change = common::SessionChangeEvent;
            // What they have just clicked may be lost, and nobody is asked behind a lock.
            if (event.change == Change::Locked) heedLostClicks();
            const bool wasAway = _logonScreen.isUserAway();
            _logonScreen.heed(event.change);
            // What who has come or gone has touched so far was not in these windows.
            if (_logonScreen.isUserAway() != wasAway) {
                if (_haveMet)
                    noteSign();
                else
                    _lastSign = 0;
            }
            _areNeeded |= event.change == Change::SignedIn;
            if (event.change == Change::SignedIn || event.change == Change::Unlocked) _signs = 0;
            look();
        });
    // It asks for the logon screen, which takes its time.
    queue.push([this] {
        _areNeeded |= common::wts::HasDesktop(WTSGetActiveConsoleSessionId());
        look();
    });
    queue.push(
        [this](bool& runAgain, std::uint32_t) {
            runAgain = true;
            watch();
        },
        1000);
}

CustomersWindows::~CustomersWindows() {
    _sessionChanges.disconnect();
    _rights.setHands({});
    if (_areForgotten || _lastSign == 0) {
        _signFile.remove();
    } else if (_hand.GetLastLocalTick() <= _lastSign && _signFile.tick() != 0) {
        // The next process can't tell the technician's hands from the customer's. Theirs have gone by now.
        _signFile.set();
    }
}

void CustomersWindows::forgetFormer(std::chrono::milliseconds age) {
    const SignFile file(signFile());
    if (!file.isYoungerThan(age)) file.remove();
}

std::filesystem::path CustomersWindows::signFile() {
    return common::util::getModuleDirectory() / "windows-seen";
}

void CustomersWindows::heedLostClicks() {
    if (!_haveMet || _silence >= missedSigns) askWhoTouched();
}

void CustomersWindows::askWhoTouched() {
    // Nobody has clicked where nobody is, and who is refused has no worse to expect: but they may be asked for
    // again.
    if (_lastSign == 0 || (_rights.isRefused() && !_rights.isAsked(consent::Question::Control))) return;
    // Whose hands those were before this process, nobody knows.
    LASTINPUTINFO last{sizeof last, 0};
    const bool isTouchedBefore = _lastSign < firstLook && GetLastInputInfo(&last) &&
                                 static_cast<std::int32_t>(last.dwTime - static_cast<DWORD>(_lastSign)) > 0;
    if (!isTouchedBefore && _hand.GetLastLocalTick() <= _lastSign) return;
    _lastSign = 0;
    _rights.doubt();
}

void CustomersWindows::setLinked(bool areLinked) {
    // They may have crashed as soon as they had written it down.
    _rights.heed();
    _areLinked = areLinked;
    _haveMet = false;
    _areNeeded |= areLinked;
    if (!areLinked) {
        _signs = 0;
        _rights.set(Obstacle::QuestionOpen, true);
    }
    _silence = 0;
    look();
}

void CustomersWindows::hear() {
    if (!_areLinked) return;
    if (_haveMet) noteSign();
    _silence = 0;
    if (++_signs == signsToPause) look();
}

void CustomersWindows::noteSign() {
    const auto now = GetTickCount64();
    // Nobody can click where nobody is.
    _lastSign = _logonScreen.isUserAway() ? 0 : now;
    const auto lastTouch = std::max(_hand.GetLastLocalTick(), _formerSign);
    const bool isSomebodyThere =
        _hasCustomer || (lastTouch != 0 && std::chrono::milliseconds(now - lastTouch) < consent::longestRest);
    // Where nobody sits, the technician's hands are the only ones, and the next process can't tell them
    // apart.
    const bool isSaid = isSomebodyThere && _lastSign != 0;
    isSaid ? _signFile.set() : _signFile.remove();
}

void CustomersWindows::hearQuestions(bool areOpen, std::int64_t since) {
    // A technician may have ended the former ones under a click on "Pause".
    if (!std::exchange(_haveMet, true) && static_cast<std::uint64_t>(since) > _lastSign) askWhoTouched();
    noteSign();
    _rights.set(Obstacle::QuestionOpen, areOpen);
}

void CustomersWindows::watch() {
    if (_areLinked && ++_silence == longestSilence) {
        // What is clicked while they hang comes first.
        _signs = 0;
        look();
    }
    if (_silence == longestHang) _onHanging();
    // Who comes back needs them again. Somebody may have ended the desktop's program, and not who sits there.
    const auto lastTouch = _hand.GetLastLocalTick(), now = GetTickCount64();
    // Who has gone before an answer, and asks again, has not found them away meanwhile.
    if (!_rights.isAsked(Question::Control) && !_rights.isLeftOpen()) _unasked = now;
    _rights.lookForHands();
    if (!_areNeeded && lastTouch > _unneededSince) {
        _areNeeded = true;
        look();
    }
    _absence = _rights.stands(Obstacle::NoWindows) ? _absence + 1 : 0;
    if (_absence < longestAbsence) return;
    if (_hasCustomer) {
        _absence = 0;
        return _onGone();
    }
    // Whoever sits there can't do without them.
    if (now - lastTouch < longestAbsence * 1000) return;
    heedLostClicks();
    _lastSign = 0;
    _areNeeded = false;
    _unneededSince = now;
    look();
}

void CustomersWindows::look() {
    const bool isUserAway = _logonScreen.isUserAway();
    const bool areThere = !_areNeeded || _signs >= signsToPause;
    // Before they are back: nobody is to work in front of them for a moment.
    _rights.set(Obstacle::NoWindows, !areThere);
    _rights.setCustomer(text::toUtf8(common::wts::GetServedUserName()), isUserAway);
    // There is nobody who could be asked by them.
    if (!_areLinked && (isUserAway || !_areNeeded)) _rights.set(Obstacle::QuestionOpen, false);
}

} // namespace solvane::service
