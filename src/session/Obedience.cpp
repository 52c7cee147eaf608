#include "session/Obedience.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "common/Folders.h"
#include "common/SlowQuestions.h"
#include "common/logging/Logger.h"
#include "common/params/MainFile.h"
#include "processthreadsapi.h"
#include "system/AgentPrograms.h"
#include "system/ClientProcess.h"
#include "system/ConsoleUser.h"

namespace solvane::service {
namespace {

using consent::CustomersWord;
using consent::No;
using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr auto lookPeriod = 500ms, longestTelling = 1500ms;
// As long as a process takes to come back that was ended with it.
constexpr auto longestStop = 30s;
constexpr int looksPerTurn = 4;
// A main thread that does not turn for so long hangs. A busy computer needs its time.
constexpr Clock::duration patienceAfterNo = 1500ms, patience = 60s;

} // namespace

Obedience::Obedience(common::ITaskQueue& queue, consent::TechnicianRights& rights)
    : _queue(queue), _rights(rights) {}

void Obedience::stop() {
    if (!_thread.joinable()) return;
    _changes.disconnect();
    wake(_isOver);
    _thread.join();
    // A last click before the windows went.
    _word.listen();
    tellOthers();
}

void Obedience::onChange() {
    {
        const std::lock_guard lock(_mutex);
        _latest = _rights.word();
    }
    if (!_rights.technician().empty()) _hasTechnician = true;
    wake(_hasChanged);
}

void Obedience::wake(bool& reason) {
    const std::lock_guard lock(_mutex);
    reason = true;
    _reasons.notify_all();
}

bool Obedience::wait() {
    std::unique_lock lock(_mutex);
    _reasons.wait_for(lock, lookPeriod, [this] { return _isOver || _hasChanged; });
    _hasChanged = false;
    _word = _latest;
    return !_isOver;
}

Obedience::Times Obedience::noesIn(const CustomersWord& word) {
    Times times;
    std::transform(consent::refusals.begin(), consent::refusals.end(), times.begin(),
                   [&](No no) { return word.last(no); });
    return times;
}

void Obedience::watch() {
    // The main thread's last task from here: gone when that has turned, or drops it on its way down.
    std::weak_ptr<int> turn;
    auto timeLeft = patience;
    auto lastLook = Clock::now();
    for (int look = 0; wait(); ++look) {
        _word.listen();
        const auto noes = noesIn(_word), known = std::exchange(_heeded, noes);
        // Each by itself: the clock may have been set back since another one.
        const bool isNo = !std::equal(noes.begin(), noes.end(), known.begin(),
                                      [](const auto& no, const auto& old) { return !no || no == old; });
        // What is longer than that, this process has been stopped for as a whole.
        timeLeft -=
            std::min<Clock::duration>(Clock::now() - std::exchange(lastLook, Clock::now()), 2 * lookPeriod);
        if (isNo || (turn.expired() && look % looksPerTurn == 0)) {
            auto task = std::make_shared<int>();
            turn = task;
            timeLeft = isNo ? patienceAfterNo : patience;
            _queue.push([this, task = std::move(task)] { _rights.heed(); });
        }
        tellOthers();
        if (turn.expired() || timeLeft > 0s) continue;
        common::Logger("Obedience")
            .fatal("This process hangs, and nobody could stop the technician: it ends");
        TerminateProcess(GetCurrentProcess(), 1);
    }
}

void Obedience::tellOthers() {
    const auto said = _word.lastToAnybody();
    if (!said) return;
    // One that is installed later hears of it, too.
    const std::pair news(*said, common::util::findAgents());
    if (news == _told) return;
    // Whom the customer lets in after that has heard no no.
    const auto isLatest = [&](No no) { return _word.last(no) == said; };
    const bool isStop = isLatest(No::Paused) || isLatest(No::Ended);
    const bool isMeant = isStop ? _hasTechnician.load() : !isLatest(No::Leaving);
    const bool isForHelpers = isMeant && Time::clock::now() - *said <= longestStop;
    static thread_local common::SlowQuestions<bool> questions;
    const auto tell = [news, isStop, isForHelpers] {
        const auto helpers = isForHelpers ? helper::findNeighbours() : helper::Paths();
        // The folders are the user's, who can lead them elsewhere: so they are theirs to write to as well.
        const common::util::AsConsoleUser user;
        if (user.isMissing()) {
            if (!news.second.empty()) pass(No::Elsewhere, news.first, noesOfWhoHasLeft());
            return true;
        }
        for (const auto& client : helpers)
            pass(isStop ? No::Paused : No::Elsewhere, news.first, consent::Noes::in(client));
        return tellAgents(news.first, news.second);
    };
    if (questions.get(L"others", false, tell, longestTelling)) _told = news;
}

bool Obedience::tellAgents(Time said, const std::vector<std::filesystem::path>& agents) {
    // Whether or not they run now. This process's own has heard it.
    std::error_code missing;
    bool isToldToAll = true;
    for (const auto& agent : agents) {
        const auto noes = consent::Noes::in(agent);
        if (agent == common::util::getModuleDirectory()) continue;
        // It is about to start for the first time, or this is only what a removal has left.
        if (!exists(noes.folder().parent_path(), missing))
            isToldToAll &= !exists(agent / common::agentFile, missing);
        else
            pass(No::Elsewhere, said, noes);
    }
    return isToldToAll;
}

// Among the programs, where no user can write.
consent::Noes Obedience::noesOfWhoHasLeft() {
    return consent::Noes(common::util::agentsFolder() / ".left");
}

void Obedience::pass(No no, Time said, const consent::Noes& noes) {
    common::util::createPrivateDirectory(noes.folder());
    // One from the future is from before the clock was set back.
    const auto known = noes.last(no);
    if (!known || *known < said || *known > Time::clock::now()) noes.add(no, said);
}

} // namespace solvane::service
