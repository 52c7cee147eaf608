#pragma once

#include <flatbuffers/idl.h>

#include <string>
#include <vector>

#include "session/protocol/backend_generated.h"

// An event of a session, as JSON and as a finished FlatBuffers table.
struct SessionEvent {
    std::string json;
    std::string table;

    const SolvaneProtocol::Session::SessionEvents::SessionEventPayload& get() const;
};

// Converts the messages of sessions between FlatBuffers and JSON. The JSON uses the names of the schema, so
// the page can send and receive every message:
//
//     {"payload_type": "OpenWebsite", "payload": {"url": "https://example.org"}}
class SessionMessages {
public:
    SessionMessages();

    // Makes a message for a client. Both functions throw the reason when the schema does not allow it.
    std::string write(const std::string& json);
    SessionEvent writeEvent(const std::string& json);
    std::string happened(const SessionEvent& event) const;
    std::string accepted(const std::vector<SessionEvent>& events) const;

    // Reads a message of a client. Returns null when it is invalid. The result points into the bytes.
    const SolvaneProtocol::ClientMessage* read(const std::string& bytes) const;
    // Returns an empty text when the schema does not know a part of the message.
    std::string toJson(const SolvaneProtocol::ClientMessage& message) const;

private:
    std::string parse(const char* root, const std::string& json);

    flatbuffers::Parser _parser;
};
