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
            if (!_isOtherThere && helper::findNeighbours().empty()) forget();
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
    auto others = helper::findNeighbours();
    others.insert(_others.begin(), _others.end());
    const auto hasRefusedNobody = [](const std::filesystem::path& folder) {
        return !consent::CustomersWord::in(folder).hasRefusedAnybody();
    };
    // Silence is no yes.
    if (helper::findAnswering(others, hasRefusedNobody) != others)
        consent::CustomersWord().add(consent::No::Paused);
}

void LastWord::look() {
    const auto others = helper::findNeighbours();
    _isOtherThere = !others.empty();
    _others.insert(others.begin(), others.end());
    const auto lastTouch = std::max(_start, _hand.GetLastLocalTick());
    if (GetTickCount64() - lastTouch >= longestRestMs) forget();
}

void LastWord::forget() {
    consent::CustomersWord().forget();
    _others.clear();
}

} // namespace solvane::unattended
