/*
 * Puts a command into JSON text under the single key "command" and reads it back, with the macros
 * naming the fields that travel for each kind.
 */
#include "interprocess/queues/Command.h"

#include "common/ParseJson.h"
#include "text/json/JsonRecord.h"

namespace interprocess::protocol {

JSON_RECORD(ConnectTo, to, from)
JSON_RECORD(ConnectAccepted, from)
JSON_RECORD(Ping, id)
JSON_RECORD(Pong, id)
JSON_RECORD(Data, json)

std::string toJson(const Command& command) {
    return persistence::serializeUnder("command", command);
}

bool fromJson(const std::string& json, Command& command) {
    rapidjson::Document document;
    if (!persistence::parseJson(json, document) || !document.IsObject()) return false;
    // A text without a command reads as a ConnectTo without names.
    Command read;
    if (!persistence::JsonObjectReader(document).read("command", read).ok()) return false;
    // Reached only after a full read, so a failure halfway cannot leave a mixed command.
    command = std::move(read);
    return true;
}

} // namespace interprocess::protocol
