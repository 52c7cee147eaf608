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

// A log call as its thread leaves it. What else a record holds is added when it is delivered, so that logging
// costs the caller little.
struct LogCall {
    // As in LogRecord.
    std::int64_t time;
    std::uint32_t threadId;
    ILogger::Level level;
    std::string_view facility;
    // Not masked yet.
    std::string_view message;
};

// What has been logged and not yet delivered. Safe on all threads; a log call holds the lock only to copy its
// texts.
class RecordQueue {
public:
    // In the order in which they came. Calls lie packed in one buffer, which is used again and again.
    class Batch {
    public:
        // `visit` takes a LogCall as well as a LogRecord.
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
                visit(LogCall{entry.time, entry.threadId, entry.level, facility, message});
            }
        }
        // How many found no room.
        std::size_t lost() const { return _lost; }

    private:
        friend class RecordQueue;

        struct Entry {
            std::int64_t time;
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
    // Both say whether somebody has to be called for the delivery: when the first record comes that is
    // wanted, and when the queue has become so long that it should not wait.
    Need push(const LogCall& call, bool isWanted);
    // For what is more than a call: telemetry, and records of other processes.
    Need push(LogRecord record);

    Batch take();
    // Takes a delivered batch back for its buffers.
    void recycle(Batch batch);

private:
    template <typename Append>
    Need pushSized(std::size_t size, std::size_t room, bool isWanted, Append append);

    std::mutex _mutex;
    Batch _waiting;
    Batch _spare;
};

} // namespace common
