#pragma once

#include <optional>
#include <string>

#include <rapidjson/document.h>

#include "common/logging/LogRecord.h"

namespace common {

// A log record as it travels to the logger process and to the monitoring server.
struct LogEvent {
    LogEvent(const LogRecord& record, std::string session);

    // Adds the members to the object: the fixed ones, then the metric's tag and values beside them.
    void toJson(rapidjson::Value& target, rapidjson::Document::AllocatorType& allocator) const;
    // Nothing when a value has no JSON form, such as an infinite number.
    std::optional<std::string> toJsonText() const;

    // Local time, although it ends in "Z": its readers expect it so.
    std::string time;
    std::string processId;
    std::string threadId;
    std::string level;
    std::string app;
    std::string facility;
    std::string message;
    std::string sessionId;
    metrics::Metric metric;
};

} // namespace common
