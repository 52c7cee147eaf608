#pragma once

#include <optional>
#include <string>

#include <rapidjson/document.h>

#include "common/logging/LogRecord.h"

namespace common {

// A log record, as the logger process and the monitoring server get it.
struct LogEvent {
    LogEvent(const LogRecord& record, std::string session);

    // Adds the record's members to the object, and the metric's tag and values.
    void toJson(rapidjson::Value& target, rapidjson::Document::AllocatorType& allocator) const;
    // Returns nothing when a value has no form in JSON, such as an infinite number.
    std::optional<std::string> toJsonText() const;

    // Local time with a "Z" at the end: the servers expect it so.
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
