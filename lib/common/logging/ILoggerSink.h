#pragma once

#include <optional>
#include <string>
#include <utility>

#include "common/logging/ILogger.h"
#include "common/logging/LogRecord.h"

namespace common {

// A place that log records go to. The logger calls a sink from one thread at a time, and never while a
// component waits for its log call. A sink may log itself, and must not throw.
class ILoggerSink {
public:
    explicit ILoggerSink(std::string sinkName) : name(std::move(sinkName)) {}
    virtual ~ILoggerSink() = default;
    ILoggerSink(const ILoggerSink&) = delete;
    ILoggerSink& operator=(const ILoggerSink&) = delete;

    virtual void write(const LogRecord& record, int facilityWidth) = 0;
    // The records that came together are through: the time for what is too costly to do for each of them.
    virtual void flush() {}
    // The sink has joined the logger; its first records follow.
    virtual void onAdded() = 0;
    // The sink has left the logger for good.
    virtual void shutdown() {}

    const std::string name;
    std::string sessionId;
    // Lets records through that the process-wide level would hold back; it cannot hold back more.
    std::optional<ILogger::Level> level;
    // A lower bound that the sink itself keeps in `write`.
    std::optional<ILogger::Level> minimumLevel;
    // False for a sink of telemetry, which is not called for ordinary lines.
    bool takesLines = true;
};

} // namespace common
