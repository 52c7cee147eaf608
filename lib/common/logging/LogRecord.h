#pragma once

#include <cstdint>
#include <string>

#include "common/logging/ILogger.h"
#include "common/logging/Metric.h"

namespace common {

// A log call, as the sinks get it.
struct LogRecord {
    // The record's line in a log file, without a line end. The facility stands in the middle of
    // `facilityWidth` columns.
    std::string toLine(int facilityWidth) const;

    std::string app;
    std::string processId;
    // Since 1970, in UTC.
    std::int64_t epochMillis = 0;
    std::string threadId;
    bool isMainThread = false;
    ILogger::Level level = ILogger::Level::Info;
    std::string facility;
    // Without its secrets.
    std::string message;
    metrics::Metric metric;
};

} // namespace common
