#include "session/Obedience.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "processthreadsapi.h"
#include "system/AgentPrograms.h"

namespace solvane::service {
namespace {

using consent::CustomersWord;
using consent::No;
using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr auto lookPeriod = 300ms;
constexpr int looksPerTurn = 10;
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

void Obedience::watch() {
    // The main thread's last task from here: gone when that has turned, or drops it on its way down.
    std::weak_ptr<int> turn;
    auto timeLeft = patience;
    auto lastLook = Clock::now();
    for (int look = 0; wait(); ++look) {
        const auto said = _word.lastRefusal();
        const bool isNo = std::exchange(_heeded, said) != said && said;
        tellAgents();
        // What is longer than that, this process has been stopped for as a whole.
        timeLeft -=
            std::min<Clock::duration>(Clock::now() - std::exchange(lastLook, Clock::now()), 2 * lookPeriod);
        if (isNo || (turn.expired() && look % looksPerTurn == 0)) {
            auto task = std::make_shared<int>();
            turn = task;
            timeLeft = isNo ? patienceAfterNo : patience;
            _queue.push([this, isNo, task = std::move(task)] {
                if (isNo) _rights.heed();
            });
        }
        if (turn.expired() || timeLeft > 0s) continue;
        common::Logger("Obedience")
            .fatal("This process hangs, and nobody could stop the technician: it ends");
        TerminateProcess(GetCurrentProcess(), 1);
    }
}

void Obedience::tellAgents() {
    const auto said = _word.lastToAnybody();
    // An earlier one may be the last that is left.
    const auto told = std::exchange(_told, said ? std::max(_told, said) : said);
    // Who has never known of any takes nothing back: the session may be over.
    if (!said && !told) return;
    const auto client = common::util::getModuleDirectory();
    // Whether or not they run now. This process's own has heard it.
    std::error_code missing;
    for (const auto& agent : std::filesystem::directory_iterator(common::util::agentsFolder(), missing)) {
        if (agent.path() == client) continue;
        const auto heard = consent::Noes::in(agent.path());
        const auto known = heard.last(No::Elsewhere);
        // One from the future says nothing: the clock has been set back.
        if (said ? known >= said && known <= CustomersWord::Time::clock::now() : known != told) continue;
        if (!said) {
            heard.takeBack(No::Elsewhere);
        } else if (exists(heard.folder().parent_path(), missing)) {
            common::util::createPrivateDirectory(heard.folder());
            heard.add(No::Elsewhere, *said);
        }
    }
}

} // namespace solvane::service
