#include "common/logging/LogFlusher.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace common {
namespace {

constexpr std::chrono::milliseconds interval{50};

} // namespace

LogFlusher::LogFlusher(std::function<void()> deliver) : _deliver(std::move(deliver)) {}

void LogFlusher::enable() {
    const std::lock_guard lock(_mutex);
    _isEnabled = true;
    start();
}

void LogFlusher::disable() {
    std::unique_lock lock(_mutex);
    _isEnabled = false;
    stop(std::move(lock));
}

void LogFlusher::addLogger(bool mayStart) {
    const std::lock_guard lock(_mutex);
    ++_loggers;
    if (_isEnabled && mayStart) start();
}

void LogFlusher::removeLogger(bool mayStop) {
    std::unique_lock lock(_mutex);
    if (--_loggers == 0 && mayStop) stop(std::move(lock));
}

void LogFlusher::call(Need need) {
    if (need == Need::None) return;
    {
        const std::lock_guard lock(_mutex);
        _need = std::max(_need, need);
    }
    _wake.notify_all();
}

void LogFlusher::start() {
    if (!_thread.joinable()) _thread = std::thread([this, generation = _generation] { run(generation); });
}

void LogFlusher::stop(std::unique_lock<std::mutex> lock) {
    ++_generation;
    std::thread stopped = std::move(_thread);
    lock.unlock();
    _wake.notify_all();
    if (stopped.joinable()) stopped.join();
}

void LogFlusher::run(unsigned generation) {
    std::unique_lock lock(_mutex);
    for (bool isLast = false; !isLast;) {
        const auto isNeeded = [&](Need least) { return _need >= least || generation != _generation; };
        _wake.wait(lock, [&] { return isNeeded(Need::Soon); });
        _wake.wait_for(lock, interval, [&] { return isNeeded(Need::Now); });
        isLast = generation != _generation;
        _need = Need::None;
        lock.unlock();
        _deliver();
        lock.lock();
    }
}

} // namespace common
