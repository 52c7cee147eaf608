#include "session/Obedience.h"

#include <atomic>
#include <chrono>
#include <memory>
#include <utility>

#include "common/logging/Logger.h"
#include "processthreadsapi.h"

namespace solvane::service {
namespace {

using namespace std::chrono_literals;

constexpr auto lookPeriod = 300ms;
// A main thread that does not turn for so long hangs.
constexpr auto patience = 1500ms;

} // namespace

Obedience::Obedience(common::ITaskQueue& queue, std::function<void()> heed)
    : _queue(queue), _heed(std::move(heed)) {}

Obedience::~Obedience() {
    {
        const std::lock_guard lock(_mutex);
        _isOver = true;
    }
    _end.notify_all();
    _thread.join();
}

bool Obedience::wait(std::chrono::milliseconds time) {
    std::unique_lock lock(_mutex);
    return !_end.wait_for(lock, time, [this] { return _isOver; });
}

void Obedience::watch() {
    while (wait(lookPeriod)) {
        const auto said = _word.countRefusals();
        if (std::exchange(_heeded, said) == said || said == 0) continue;
        const auto isHeard = std::make_shared<std::atomic_bool>(false);
        _queue.push([isHeard, heed = _heed] {
            *isHeard = true;
            heed();
        });
        if (!wait(patience)) return;
        if (*isHeard) continue;
        common::Logger("Obedience").fatal("The customer has said no, and this process hangs: it ends");
        TerminateProcess(GetCurrentProcess(), 1);
    }
}

} // namespace solvane::service
