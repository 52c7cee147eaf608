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

void LastWord::heedNeighbours() const {
    for (const auto& folder : helper::findNeighbours()) {
        if (consent::CustomersWord(folder / common::util::getAppDataFolder().filename()).refuses())
            consent::CustomersWord().add(consent::No::Paused);
    }
}

bool LastWord::look() {
    const auto lastTouch = std::max(_start, _hand.GetLastLocalTick());
    const bool isThere = !_logonScreen.isUserAway() && GetTickCount64() - lastTouch < longestRestMs;
    if (!isThere) consent::CustomersWord().forget();
    return isThere;
}

} // namespace solvane::unattended
