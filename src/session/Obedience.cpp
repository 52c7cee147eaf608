#include "session/Obedience.h"

#include <algorithm>
#include <map>
#include <memory>
#include <utility>

#include "common/Folders.h"
#include "common/SlowQuestions.h"
#include "common/logging/Logger.h"
#include "common/params/MainFile.h"
#include "processthreadsapi.h"
#include "session/SignFile.h"
#include "system/AgentPrograms.h"
#include "system/ClientProcess.h"
#include "system/ConsoleUser.h"

namespace solvane::service {
namespace {

using consent::CustomersWord;
using consent::No;
using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr auto lookPeriod = 500ms, longestTelling = 1000ms;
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
    tellAgents();
}

void Obedience::onChange() {
    {
        const std::lock_guard lock(_mutex);
        _latest = _rights.word();
    }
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
        tellAgents();
        // What is longer than that, this process has been stopped for as a whole.
        timeLeft -=
            std::min<Clock::duration>(Clock::now() - std::exchange(lastLook, Clock::now()), 2 * lookPeriod);
        if (isNo || (turn.expired() && look % looksPerTurn == 0)) {
            auto task = std::make_shared<int>();
            turn = task;
            timeLeft = isNo ? patienceAfterNo : patience;
            _queue.push([this, task = std::move(task)] { _rights.heed(); });
        }
        if (turn.expired() || timeLeft > 0s) continue;
        common::Logger("Obedience")
            .fatal("This process hangs, and nobody could stop the technician: it ends");
        TerminateProcess(GetCurrentProcess(), 1);
    }
}

void Obedience::tellAgents() {
    const auto said = _word.lastToAnybody();
    if (!said) return;
    // One that is installed later hears of it, too.
    const std::pair news(*said, common::util::findAgents());
    if (news == _told) return;
    static thread_local common::SlowQuestions<bool> questions;
    const auto tell = [news] { return tellAgents(news.first, news.second); };
    if (questions.get(L"agents", false, tell, longestTelling)) _told = news;
}

bool Obedience::tellAgents(Time said, const std::vector<std::filesystem::path>& agents) {
    std::map<std::filesystem::path, No> listeners;
    for (const auto& agent : agents) listeners.emplace(agent, No::Elsewhere);
    // The same technician may be helping in a client to which they have called them.
    if (listeners.erase(common::util::getModuleDirectory()) > 0)
        for (const auto& client : helper::findNeighbours()) listeners.emplace(client, No::Paused);
    // The folders are the user's, who can lead them elsewhere: so they are theirs to write to as well.
    const common::util::AsConsoleUser user;
    if (user.isMissing()) {
        lastRefusal().set();
        return true;
    }
    // Whether or not they run now.
    std::error_code missing;
    bool isToldToAll = true;
    for (const auto& [listener, no] : listeners) {
        const auto noes = consent::Noes::in(listener);
        if (!exists(noes.folder().parent_path(), missing)) {
            // It is about to start for the first time, or this is only what a removal has left.
            isToldToAll &= !exists(listener / common::agentFile, missing);
            continue;
        }
        common::util::createPrivateDirectory(noes.folder());
        // One from the future is from before the clock was set back.
        const auto known = noes.last(no);
        if (!known || *known < said || *known > Time::clock::now()) noes.add(no, said);
    }
    return isToldToAll;
}

} // namespace solvane::service
