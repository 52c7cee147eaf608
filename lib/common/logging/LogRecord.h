#pragma once

#include <cstdint>
#include <string>

#include "common/logging/ILogger.h"
#include "common/logging/Metric.h"

namespace common {

// One log call, as the sinks receive it.
struct LogRecord {
    // The record's line in a log file, without its line end. The facility is centred in `facilityWidth`
    // columns.
    std::string toLine(int facilityWidth) const;

    std::string app;
    std::string processId;
    // In units of 100 ns since 1970, UTC.
    std::int64_t time = 0;
    std::int64_t epochMillis = 0;
    std::string threadId;
    bool isMainThread = false;
    ILogger::Level level = ILogger::Level::Info;
    std::string facility;
    // Already masked.
    std::string message;
    metrics::Metric metric;
};

} // namespace common
