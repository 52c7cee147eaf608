#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "common/logging/LogFlusher.h"
#include "common/logging/LogRecord.h"

namespace common {

// A log call as its thread leaves it. The delivery adds the rest, so that a log call takes little time.
struct LogCall {
    std::int64_t epochMillis;
    std::uint32_t threadId;
    ILogger::Level level;
    std::string_view facility;
    // Still with its secrets.
    std::string_view message;
};

// The records that wait for their delivery. Any thread may use it. A log call holds the lock only to copy its
// texts.
class RecordQueue {
public:
    // The records in their order. Log calls lie one after the other in a buffer that is used again.
    class Batch {
    public:
        // `visit` must take a LogCall and a LogRecord.
        template <typename Visit>
        void forEach(Visit visit) const {
            const char* text = _texts.data();
            auto record = _records.begin();
            for (const auto& entry : _entries) {
                if (entry.isRecord) {
                    visit(*record++);
                    continue;
                }
                const std::string_view facility(text, entry.facilityLength);
                const std::string_view message(text + entry.facilityLength, entry.messageLength);
                text += entry.facilityLength + entry.messageLength;
                visit(LogCall{entry.epochMillis, entry.threadId, entry.level, facility, message});
            }
        }
        // The number of records for which there was no room.
        std::size_t lost() const { return _lost; }

    private:
        friend class RecordQueue;

        struct Entry {
            std::int64_t epochMillis;
            std::uint32_t threadId;
            ILogger::Level level;
            std::uint32_t facilityLength;
            std::uint32_t messageLength;
            bool isRecord;
        };

        std::vector<Entry> _entries;
        std::string _texts;
        std::vector<LogRecord> _records;
        std::size_t _bytes = 0;
        std::size_t _lost = 0;
        bool _isWanted = false;
    };

    using Need = LogFlusher::Need;
    // Both return whether to wake the delivery: at the first record that a sink wants, and when the queue has
    // become long.
    Need push(const LogCall& call, bool isWanted);
    // For telemetry.
    Need push(LogRecord record);

    Batch take();
    // Takes the buffers of a delivered batch back.
    void recycle(Batch batch);

private:
    template <typename Append>
    Need pushSized(std::size_t size, std::size_t room, bool isWanted, Append append);

    std::mutex _mutex;
    Batch _waiting;
    Batch _spare;
};

} // namespace common
