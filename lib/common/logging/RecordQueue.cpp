#include "common/logging/RecordQueue.h"

#include <utility>

namespace common {
namespace {

// A sink that hangs must not use up the process's memory. Telemetry has room of its own, so that many lines
// can't take it.
constexpr std::size_t maximumBytes = 16 * 1024 * 1024;
constexpr std::size_t hurryBytes = maximumBytes / 16;
// Large buffers are freed after many records.
constexpr std::size_t maximumSpareBytes = 1024 * 1024;

} // namespace

template <typename Append>
RecordQueue::Need RecordQueue::pushSized(std::size_t size, std::size_t room, bool isWanted, Append append) {
    const std::lock_guard lock(_mutex);
    const auto before = _waiting._bytes;
    if (before + size > room) {
        ++_waiting._lost;
        return Need::None;
    }
    append(_waiting);
    _waiting._bytes = before + size;
    if (before < hurryBytes && before + size >= hurryBytes) return Need::Now;
    const bool isFirst = isWanted && !std::exchange(_waiting._isWanted, true);
    return isFirst ? Need::Soon : Need::None;
}

RecordQueue::Need RecordQueue::push(const LogCall& call, bool isWanted) {
    const auto size = sizeof(Batch::Entry) + call.facility.size() + call.message.size();
    return pushSized(size, maximumBytes, isWanted, [&](Batch& batch) {
        batch._texts.append(call.facility).append(call.message);
        batch._entries.push_back({call.epochMillis, call.threadId, call.level,
                                  static_cast<std::uint32_t>(call.facility.size()),
                                  static_cast<std::uint32_t>(call.message.size()), false});
    });
}

RecordQueue::Need RecordQueue::push(LogRecord record) {
    const auto size = sizeof(Batch::Entry) + sizeof(record) + record.message.size();
    return pushSized(size, 2 * maximumBytes, true, [&](Batch& batch) {
        batch._records.push_back(std::move(record));
        batch._entries.push_back({0, 0, record.level, 0, 0, true});
    });
}

RecordQueue::Batch RecordQueue::take() {
    const std::lock_guard lock(_mutex);
    return std::exchange(_waiting, std::exchange(_spare, {}));
}

void RecordQueue::recycle(Batch batch) {
    if (batch._bytes > maximumSpareBytes) return;
    batch._entries.clear();
    batch._texts.clear();
    batch._records.clear();
    batch._bytes = batch._lost = 0;
    batch._isWanted = false;
    const std::lock_guard lock(_mutex);
    _spare = std::move(batch);
}

} // namespace common
