#pragma once

#include <string>
#include <vector>

// What goes to the monitoring server.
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

// A batch. The events are JSON texts and stand in it to the letter: reading and writing them anew would round
// large numbers.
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

// Whether the text is one JSON object and nothing else, so that it can stand in another.
bool isJsonObject(const std::string& text);

} // namespace JsonDataTypes
