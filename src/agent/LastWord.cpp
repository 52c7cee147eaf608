#include "agent/LastWord.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "session/Obedience.h"
#include "session/SignFile.h"
#include "system/AgentPrograms.h"
#include "system/Sessions.h"
#include "text/Text.h"

namespace solvane::unattended {
namespace {

using consent::CustomersWord;
using consent::longestRest;

constexpr std::int64_t lookMs = 10'000;

} // namespace

LastWord::LastWord(common::ITaskQueue& queue, const common::IParams& params,
                   std::function<std::uint64_t()> lastTouch)
    : _lastTouch(std::move(lastTouch)), _consent(params, common::SessionStore::Content::Consent) {
    // An agent that has just been installed knows of nothing that was said before.
    if (_answers.isNew()) {
        for (const auto& agent : common::util::findAgents()) {
            for (const auto& word : CustomersWord::ofEverybody(agent)) {
                if (word.hasRefusedAnybody()) _answers.doubt(word, consent::No::ToSomebody);
            }
        }
        if (service::lastRefusal().isYoungerThan(longestRest))
            _answers.doubt(CustomersWord(), consent::No::ToSomebody);
    }
    _answers.endSession();
    look();
    queue.push(
        [this, life = std::weak_ptr(_life)](bool& runAgain, std::uint32_t) {
            runAgain = !life.expired();
            if (runAgain) look();
        },
        lookMs);
}

void LastWord::heedOthers() {
    look();
    const auto isHeard = [](const std::filesystem::path& folder) {
        const auto word = CustomersWord::in(folder);
        // Whose end is still to be confirmed, nobody has told.
        return !word.hasUnheardClick() && !word.stands(consent::No::Leaving);
    };
    // Silence is no yes.
    if (helper::findAnswering(_others, isHeard) == _others) return;
    // What is known already gets no younger.
    if (!_word.hasRefusedAnybody()) _word.add(consent::No::ToSomebody);
    _answers.doubt(_word, consent::No::ToSomebody);
}

void LastWord::look() {
    _word = CustomersWord();
    _word.keepRoom();
    for (const auto& user : common::wts::GetRemoteUserNames())
        CustomersWord::of(text::toUtf8(user)).keepRoom();
    // Who comes next may only have changed to their own account.
    for (const auto& word : CustomersWord::ofEverybody()) {
        word.listen();
        _answers.heed(word);
    }
    // Said by who has left since.
    const auto left = service::Obedience::noesOfWhoHasLeft().last(consent::No::Elsewhere);
    const auto now = CustomersWord::Time::clock::now();
    if (left && *left <= now && now - *left < longestRest) _answers.doubt(*left);
    const auto others = helper::findNeighbours();
    _others.insert(others.begin(), others.end());
    // Who is helped in a client of their own may touch nothing for long, and is still there.
    const auto isCustomers = [](const std::filesystem::path& folder) {
        std::error_code missing;
        return !exists(folder / common::agentFile, missing) ||
               common::openMainFile(folder / common::sessionFile, common::IParams::AccessLevel::ReadOnly)
                   ->getBool(param::Offline, false);
    };
    if (!helper::findAnswering(others, isCustomers).empty()) _lastHelped = GetTickCount64();
    if (hasGone()) forget();
}

bool LastWord::hasGone() const {
    const auto lastThere = std::max(_lastTouch(), _lastHelped);
    if (std::chrono::milliseconds(GetTickCount64() - lastThere) < longestRest) return false;
    // Not everybody says no by mouse or keys. One from the future says nothing.
    const auto no = _word.lastNo();
    const auto now = CustomersWord::Time::clock::now();
    return !no || *no > now || now - *no >= longestRest;
}

void LastWord::forget() {
    for (const auto& word : CustomersWord::ofEverybody()) word.forget();
    _answers.forget();
    _others.clear();
}

} // namespace solvane::unattended
