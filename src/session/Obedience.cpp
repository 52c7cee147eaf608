#include "session/Obedience.h"

#include <future>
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
using namespace std::chrono_literals;

constexpr auto lookPeriod = 300ms;
// A main thread that does not turn for so long hangs.
constexpr auto patience = 1500ms;

} // namespace

Obedience::Obedience(common::ITaskQueue& queue, consent::TechnicianRights& rights)
    : _queue(queue), _rights(rights) {}

void Obedience::stop() {
    if (!_thread.joinable()) return;
    _changes.disconnect();
    {
        const std::lock_guard lock(_mutex);
        _isOver = true;
    }
    _end.notify_all();
    _thread.join();
    tellAgents();
}

void Obedience::onChange() {
    {
        const std::lock_guard lock(_mutex);
        _hasChanged = true;
    }
    _end.notify_all();
}

bool Obedience::wait(std::chrono::milliseconds time, bool isForChange) {
    std::unique_lock lock(_mutex);
    _end.wait_for(lock, time, [&] { return _isOver || (isForChange && _hasChanged); });
    _hasChanged = false;
    return !_isOver;
}

void Obedience::watch() {
    while (wait(lookPeriod, true)) {
        std::future<void> hasTurned;
        const auto said = _word.lastRefusal();
        if (std::exchange(_heeded, said) != said && said) {
            // Ready also when the task is dropped: the process is on its way down then.
            auto turn = std::make_shared<std::promise<void>>();
            hasTurned = turn->get_future();
            _queue.push([turn = std::move(turn), this] {
                turn->set_value();
                _rights.heed();
            });
        }
        tellAgents();
        if (!hasTurned.valid()) continue;
        if (!wait(patience)) return;
        if (hasTurned.wait_for(0s) == std::future_status::ready) continue;
        common::Logger("Obedience").fatal("The customer has said no, and this process hangs: it ends");
        TerminateProcess(GetCurrentProcess(), 1);
    }
}

void Obedience::tellAgents() {
    const auto said = _word.lastToAnybody();
    // Who has never known of any takes nothing back: the session may be over.
    if (!std::exchange(_hasTold, said.has_value()) && !said) return;
    const auto client = common::util::getModuleDirectory();
    // Whether or not they run now. This process's own has heard it.
    std::error_code missing;
    for (const auto& agent : std::filesystem::directory_iterator(common::util::agentsFolder(), missing)) {
        if (agent.path() != client) CustomersWord::in(agent.path()).hear(client, said);
    }
}

} // namespace solvane::service
