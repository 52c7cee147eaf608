#include "common/RecordQueue.h"

#include <utility>

namespace common {
namespace {

// A sink that stands still must not take the process's memory. Telemetry has as much room again, so that a
// flood of lines can't push it out.
constexpr std::size_t maximumBytes = 32 * 1024 * 1024;
constexpr std::size_t hurryBytes = maximumBytes / 8;
constexpr std::size_t maximumEarly = 100;

std::size_t sizeOf(const LogRecord& record) {
    return sizeof(record) + record.message.size();
}

} // namespace

bool RecordQueue::push(LogRecord record) {
    const auto size = sizeOf(record);
    const auto room = record.metric.tag.empty() ? maximumBytes : 2 * maximumBytes;

    const std::lock_guard lock(_mutex);
    if (_early.size() < maximumEarly && record.level != ILogger::Level::Trace) _early.push_back(record);
    if (_bytes + size > room) {
        ++_waiting.lost;
        return false;
    }
    const bool wasLong = _bytes > hurryBytes;
    _bytes += size;
    _waiting.records.push_back(std::move(record));
    return !wasLong && _bytes > hurryBytes;
}

RecordQueue::Batch RecordQueue::take() {
    const std::lock_guard lock(_mutex);
    _bytes = 0;
    return std::exchange(_waiting, {});
}

std::vector<LogRecord> RecordQueue::early() const {
    const std::lock_guard lock(_mutex);
    return _early;
}

void RecordQueue::clear() {
    take();
}

void RecordQueue::clearEarly() {
    const std::lock_guard lock(_mutex);
    _early.clear();
}

} // namespace common
