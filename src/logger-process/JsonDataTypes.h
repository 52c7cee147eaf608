#pragma once

#include <string>
#include <vector>

// The data for the monitoring server.
namespace JsonDataTypes {

// An event of the logger process itself.
struct JsonLog {
    std::string time;
    std::string processId;
    std::string threadId;
    std::string level;
    std::string app;
    std::string facility;
    std::string message;

    std::string toJsonText() const;
};

// A batch of events. The events are copied as JSON texts: parsing them would round large numbers.
struct JsonRecords {
    std::string installationId;
    std::string component;
    std::string computerId;
    std::string sessionId;
    std::vector<std::string> events;
    std::string platform;
    std::string companyId;

    std::string toJsonText() const;
};

// Whether the text is exactly one JSON object, so that it can be a part of another one.
bool isJsonObject(const std::string& text);

} // namespace JsonDataTypes
