#pragma once

#include <optional>
#include <string>
#include <utility>

#include "common/logging/ILogger.h"
#include "common/logging/LogRecord.h"

namespace common {

// Gets log records. The logger calls it on one thread at a time, and no log call waits for it. A sink may log
// as well. It must not throw.
class ILoggerSink {
public:
    explicit ILoggerSink(std::string sinkName) : name(std::move(sinkName)) {}
    virtual ~ILoggerSink() = default;
    ILoggerSink(const ILoggerSink&) = delete;
    ILoggerSink& operator=(const ILoggerSink&) = delete;

    virtual void write(const LogRecord& record, int facilityWidth) = 0;
    // Called after each group of records, for work that would take too long for every record.
    virtual void flush() {}
    // The logger has added the sink. Its first records follow.
    virtual void onAdded() {}
    // The logger has removed the sink.
    virtual void shutdown() {}

    const std::string name;
    std::string sessionId;
    // The sink gets records of this level even when the process's level would drop them. It can't drop more.
    std::optional<ILogger::Level> level;
    // Returns false for a sink of telemetry, which gets no ordinary lines.
    bool takesLines = true;
};

} // namespace common
