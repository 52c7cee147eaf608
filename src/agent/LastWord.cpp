#include "agent/LastWord.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "system/Sessions.h"
#include "system/Users.h"
#include "text/Text.h"

namespace solvane::unattended {
namespace {

using consent::CustomersWord;

constexpr std::int64_t lookMs = 10'000;
constexpr std::chrono::milliseconds longestRest = std::chrono::minutes(10);
constexpr std::chrono::milliseconds longestReturn = std::chrono::minutes(1);

} // namespace

LastWord::LastWord(common::ITaskQueue& queue, const std::uint64_t& lastClosed) : _lastClosed(lastClosed) {
    _word.keepRoom();
    for (const auto& word : CustomersWord::ofEverybody()) {
        word.keepForNext();
        if (word.folder() != _word.folder()) _word.hear(word.folder(), word.lastNo());
    }
    queue.push(
        [this, life = std::weak_ptr(_life)](bool& runAgain, std::uint32_t) {
            runAgain = !life.expired();
            if (runAgain) look();
        },
        lookMs);
}

void LastWord::heedOthers() {
    look();
    _word.keepForNext();
    const auto hasRefusedNobody = [](const std::filesystem::path& folder) {
        return !CustomersWord::in(folder).hasRefusedAnybody();
    };
    // Silence is no yes. What is known already gets no younger.
    if (!_word.stands(consent::No::Paused) &&
        (_word.hasRefusedAnybody() || helper::findAnswering(_others, hasRefusedNobody) != _others))
        _word.add(consent::No::Paused);
}

void LastWord::look() {
    // Who comes next may only have changed to their own account. What the former one says since is for
    // theirs.
    const auto former = std::exchange(_word, CustomersWord());
    if (former.folder() != _word.folder() && _word.keepRoom()) _word.hear(former.folder(), former.lastNo());
    for (const auto& user : common::wts::GetRemoteUserNames()) {
        const auto word = CustomersWord::of(text::toUtf8(user));
        if (word.folder() != _word.folder() && word.keepRoom()) _word.hear(word.folder(), word.lastNo());
    }
    const auto others = helper::findNeighbours();
    _others.insert(others.begin(), others.end());
    if (hasGone()) forget();
}

bool LastWord::hasGone() const {
    // Who works from another computer leaves it closed, too.
    const bool isClosed = common::util::isUserAway(common::util::getConsoleLogonState()) &&
                          common::wts::GetRemoteUserNames().empty();
    const auto patience = isClosed ? longestReturn : longestRest;
    const std::chrono::milliseconds untouched(GetTickCount64() -
                                              std::max(_lastClosed, _hand.GetLastLocalTick()));
    // Not everybody says it by mouse or keys.
    const auto lastNo = _word.lastNo();
    const auto now = CustomersWord::Time::clock::now();
    const bool hasJustSaidNo = lastNo && now - patience < *lastNo && *lastNo <= now;
    return untouched >= patience && !hasJustSaidNo;
}

void LastWord::forget() {
    // Nobody knows when who works from another computer last did, but they are there.
    std::set<std::filesystem::path> present;
    for (const auto& user : common::wts::GetRemoteUserNames())
        present.insert(CustomersWord::of(text::toUtf8(user)).folder());
    for (const auto& word : CustomersWord::ofEverybody()) {
        if (present.count(word.folder()) == 0) word.forget();
    }
    _others.clear();
}

} // namespace solvane::unattended
