#include "session/Obedience.h"

#include <chrono>
#include <memory>
#include <utility>

#include "common/logging/Logger.h"
#include "processthreadsapi.h"

namespace solvane::service {
namespace {

constexpr std::chrono::milliseconds lookPeriod(500);
// Not by a clock: this process may have been stopped as a whole.
constexpr int mostLooks = 3;

} // namespace

Obedience::Obedience(common::ITaskQueue& queue, consent::TechnicianRights& rights)
    : _queue(queue), _rights(rights), _rightsChanges(rights.onChange([this] {
          const std::lock_guard lock(_mutex);
          _isSomebodyThere = !_rights.stands(consent::Obstacle::NobodyHelps);
          _change.notify_all();
      })) {}

void Obedience::stop() {
    if (!_thread.joinable()) return;
    {
        const std::lock_guard lock(_mutex);
        _isOver = true;
    }
    _change.notify_all();
    _thread.join();
}

bool Obedience::wait() {
    std::unique_lock lock(_mutex);
    _change.wait(lock, [this] { return _isOver || _isSomebodyThere; });
    return !_change.wait_for(lock, lookPeriod, [this] { return _isOver; });
}

void Obedience::watch() {
    consent::CustomersWord::Times known;
    // Gone when the main thread has heeded it, or drops it on its way down.
    std::weak_ptr<void> task;
    for (int looks = 0; wait(); ++looks) {
        const auto said = consent::CustomersWord::ofWhoIsThere().said();
        if (std::exchange(known, said) != said) {
            const auto heeding = std::make_shared<int>();
            task = heeding;
            looks = 0;
            _queue.push([this, heeding] { _rights.heed(); });
        }
        if (task.expired() || looks < mostLooks) continue;
        common::Logger("Obedience").fatal("This process hangs, and the customer has said no: it ends");
        TerminateProcess(GetCurrentProcess(), 1);
    }
}

} // namespace solvane::service
