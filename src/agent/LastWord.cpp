#include "agent/LastWord.h"

#include <algorithm>
#include <chrono>
#include <sstream>

#include "common/AtomicFile.h"
#include "common/OwnFile.h"
#include "system/Sessions.h"
#include "system/Users.h"
#include "text/Text.h"

namespace solvane::unattended {
namespace {

constexpr std::int64_t lookMs = 10'000;
constexpr std::chrono::milliseconds longestRest = std::chrono::minutes(10);
constexpr std::chrono::milliseconds longestReturn = std::chrono::minutes(1);

std::filesystem::path refusersFile() {
    return common::util::getServiceFolder() / "refusers";
}

} // namespace

void LastWord::keepRefusers(const std::vector<std::string>& users) {
    std::string lines;
    for (const auto& user : users) lines += user + '\n';
    common::replaceFile(text::toWide(refusersFile().string()), lines);
}

std::vector<std::string> LastWord::refusers() {
    std::istringstream lines(common::readOwnFile(refusersFile()));
    std::vector<std::string> users;
    for (std::string user; std::getline(lines, user);) users.push_back(user);
    return users;
}

LastWord::LastWord(common::ITaskQueue& queue, const std::uint64_t& lastClosed) : _lastClosed(lastClosed) {
    consent::CustomersWord().keepForNext();
    keep();
    queue.push(
        [this, life = std::weak_ptr(_life)](bool& runAgain, std::uint32_t) {
            runAgain = !life.expired();
            if (runAgain) look();
        },
        lookMs);
}

void LastWord::heedOthers() {
    if (hasGone()) return forget();
    consent::CustomersWord().keepForNext();
    auto others = helper::findNeighbours();
    others.insert(_others.begin(), _others.end());
    const auto hasRefusedNobody = [](const std::filesystem::path& folder) {
        return !consent::CustomersWord::in(folder).hasRefusedAnybody();
    };
    // Silence is no yes. What is known already gets no younger.
    if (!consent::CustomersWord().stands(consent::No::Paused) &&
        (_kept.hasRefusedAnybody() || helper::findAnswering(others, hasRefusedNobody) != others))
        consent::CustomersWord().add(consent::No::Paused);
    // The session has it now.
    _kept.forget();
}

void LastWord::keep() const {
    if (const auto last = consent::CustomersWord().lastNo())
        _kept.hear(common::util::getAppDataFolder(), last);
}

void LastWord::look() {
    const auto others = helper::findNeighbours();
    _others.insert(others.begin(), others.end());
    keep();
    if (hasGone()) forget();
}

bool LastWord::hasGone() const {
    // Who works from another computer leaves it closed, too.
    const bool isClosed = common::util::isUserAway(common::util::getConsoleLogonState()) &&
                          !common::wts::IsAnybodyAtRemoteDesktop();
    const auto patience = isClosed ? longestReturn : longestRest;
    const std::chrono::milliseconds untouched(GetTickCount64() -
                                              std::max(_lastClosed, _hand.GetLastLocalTick()));
    // Not everybody says it by mouse or keys.
    const auto lastNo = std::max(consent::CustomersWord().lastNo(), _kept.lastNo());
    const auto now = consent::CustomersWord::Time::clock::now();
    const bool hasJustSaidNo = lastNo && now - patience < *lastNo && *lastNo <= now;
    return untouched >= patience && !hasJustSaidNo;
}

void LastWord::forget() {
    consent::CustomersWord().forget();
    _kept.forget();
    _others.clear();
    keepRefusers({});
}

} // namespace solvane::unattended
