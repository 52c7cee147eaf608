#pragma once

#include <cstddef>
#include <mutex>
#include <vector>

#include "common/LogRecord.h"

namespace common {

// What has been logged and not yet delivered, and the early records for sinks that come later. Safe on all
// threads; its lock is held only to move records.
class RecordQueue {
public:
    // True when the queue has become so long that it should not wait for the next regular delivery.
    bool push(LogRecord record);

    struct Batch {
        std::vector<LogRecord> records;
        // Calls that found no room since the last batch.
        std::size_t lost = 0;
    };
    Batch take();

    std::vector<LogRecord> early() const;
    void clear();
    void clearEarly();

private:
    mutable std::mutex _mutex;
    Batch _waiting;
    std::size_t _bytes = 0;
    std::vector<LogRecord> _early;
};

} // namespace common
