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

LastWord::LastWord(common::ITaskQueue& queue, bool isScreenPutBack)
    : _start(GetTickCount64()), _isOtherThere(isScreenPutBack) {
    const consent::CustomersWord word;
    word.stands(consent::No::Leave) ? word.forget() : word.keepForNext();
    _sessionChanges =
        common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
            using Change = common::SessionChangeEvent;
            if (event.change != Change::Locked && event.change != Change::SignedOut) return;
            // Another client may have ended with its user by now.
            if (!_isOtherThere && helper::findNeighbours().empty()) consent::CustomersWord().forget();
        });
    queue.push(
        [this, life = std::weak_ptr(_life)](bool& runAgain, std::uint32_t) {
            runAgain = !life.expired();
            if (runAgain) look();
        },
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

void LastWord::look() {
    _isOtherThere = !helper::findNeighbours().empty();
    const auto lastTouch = std::max(_start, _hand.GetLastLocalTick());
    if (GetTickCount64() - lastTouch >= longestRestMs) consent::CustomersWord().forget();
}

} // namespace solvane::unattended
