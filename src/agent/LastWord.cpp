#include "agent/LastWord.h"

#include <algorithm>

#include "common/events/SessionChangeEvent.h"
#include "consent/CustomersWord.h"
#include "system/ClientProcess.h"

namespace solvane::unattended {
namespace {

constexpr std::int64_t lookMs = 10'000;
constexpr std::uint64_t longestRestMs = 10 * 60'000;

} // namespace

LastWord::LastWord(common::ITaskQueue& queue) : _start(GetTickCount64()) {
    consent::CustomersWord().keepForNext();
    _logonScreen.look();
    _sessionChanges =
        common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
            _logonScreen.heed(event.change);
            if (!_logonScreen.isUserAway()) consent::CustomersWord().takeBack(consent::No::LockedOut);
            look();
        });
    queue.push([this, life = std::weak_ptr(_life)](bool& runAgain,
                                                   std::uint32_t) { runAgain = !life.expired() && look(); },
               lookMs);
}

LastWord::~LastWord() {
    _sessionChanges.disconnect();
    look();
}

void LastWord::heedOthers() const {
    consent::CustomersWord().keepForNext();
    for (const auto& folder : helper::findNeighbours()) {
        if (consent::CustomersWord(folder / common::util::getAppDataFolder().filename()).hasRefusedAnybody())
            consent::CustomersWord().add(consent::No::Paused);
    }
}

bool LastWord::look() {
    const auto lastTouch = std::max(_start, _hand.GetLastLocalTick());
    const bool hasGone =
        _logonScreen.isUserAway() && !consent::CustomersWord().stands(consent::No::LockedOut);
    const bool isThere = !hasGone && GetTickCount64() - lastTouch < longestRestMs;
    if (!isThere) consent::CustomersWord().forget();
    return isThere;
}

} // namespace solvane::unattended
