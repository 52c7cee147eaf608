#include "agent/LastWord.h"

#include <algorithm>

#include "consent/CustomersWord.h"
#include "system/Users.h"

namespace solvane::unattended {
namespace {

constexpr std::int64_t lookMs = 10'000;
constexpr std::uint64_t longestRestMs = 10 * 60'000;
constexpr std::uint64_t longestReturnMs = 60'000;

} // namespace

LastWord::LastWord(common::ITaskQueue& queue, std::uint64_t start) : _start(start) {
    consent::CustomersWord().keepForNext();
    queue.push(
        [this, life = std::weak_ptr(_life)](bool& runAgain, std::uint32_t) {
            runAgain = !life.expired();
            if (runAgain) look();
        },
        lookMs);
}

LastWord::~LastWord() {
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
    _others.insert(others.begin(), others.end());
    const auto lastTouch = std::max(_start, _hand.GetLastLocalTick());
    const bool isClosed = common::util::isUserAway(common::util::getConsoleLogonState());
    if (GetTickCount64() - lastTouch >= (isClosed ? longestReturnMs : longestRestMs)) forget();
}

void LastWord::forget() {
    consent::CustomersWord().forget();
    _others.clear();
}

} // namespace solvane::unattended
