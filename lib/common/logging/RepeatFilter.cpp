#include "common/logging/RepeatFilter.h"

namespace common {
namespace {

constexpr std::size_t maximumMessages = 1024;

} // namespace

bool RepeatFilter::admit(const std::string& facility, const std::string& message,
                         std::chrono::milliseconds interval) {
    const auto now = Clock::now();
    const std::lock_guard lock(_mutex);
    if (_deadlines.size() >= maximumMessages) makeRoom(now);
    const auto [entry, isNew] = _deadlines.try_emplace({facility, message}, now + interval);
    if (isNew) return true;
    if (now <= entry->second) return false;
    entry->second = now + interval;
    return true;
}

void RepeatFilter::clear() {
    const std::lock_guard lock(_mutex);
    _deadlines.clear();
}

// Entries past their interval go first. When there are none, all go, and some repeats come early: otherwise
// texts with changing numbers would fill the memory.
void RepeatFilter::makeRoom(Clock::time_point now) {
    for (auto entry = _deadlines.begin(); entry != _deadlines.end();) {
        entry = entry->second < now ? _deadlines.erase(entry) : std::next(entry);
    }
    if (_deadlines.size() >= maximumMessages) _deadlines.clear();
}

} // namespace common
