#pragma once

#include <flatbuffers/idl.h>

#include <string>
#include <vector>

#include "session/protocol/backend_generated.h"

// Something that has happened in a session: as JSON, and as a finished table of its own.
struct SessionEvent {
    std::string json;
    std::string table;

    const SolvaneProtocol::Session::SessionEvents::SessionEventPayload& get() const;
};

// Writes and reads the messages of sessions. Their JSON has the names of their schema,
//     {"payload_type": "OpenWebsite", "payload": {"url": "https://example.org"}}
// so that the page can say anything to a client and hear anything from it.
class SessionMessages {
public:
    SessionMessages();

    // To a client. These two throw with the reason when the schema has nothing like it.
    std::string write(const std::string& json);
    SessionEvent writeEvent(const std::string& json);
    std::string happened(const SessionEvent& event) const;
    std::string accepted(const std::vector<SessionEvent>& events) const;

    // From a client. Nothing when it is no message. What it returns is a part of the bytes.
    const SolvaneProtocol::ClientMessage* read(const std::string& bytes) const;
    // Empty when the message has something that the schema hasn't.
    std::string toJson(const SolvaneProtocol::ClientMessage& message) const;

private:
    std::string parse(const char* root, const std::string& json);

    flatbuffers::Parser _parser;
};
