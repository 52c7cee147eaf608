#include "interprocess/queues/Envelope.h"

#include <utility>
#include <variant>

#include "common/ParseJson.h"
#include "interprocess/queues/AsynchronousDataLink.h"
#include "interprocess/queues/Command.h"
#include "text/Random.h"
#include "text/json/JsonRecord.h"

namespace interprocess::envelope {
namespace {

constexpr std::size_t idLength = 10;

struct Message {
    std::string id;
    std::string json;
};
using Data = std::variant<Message>;

JSON_RECORD(Message, id, json)

std::string wrap(const std::string& id, const std::string& json) {
    return persistence::serializeUnder("data", Data(Message{id, json}));
}

} // namespace

std::string wrap(const std::string& json) {
    return wrap(common::util::generateRandomString(idLength), json);
}

std::optional<std::string> open(const std::string& envelope) {
    rapidjson::Document document;
    Data data;
    if (!persistence::parseJson(envelope, document)) return {};
    if (!persistence::JsonObjectReader(document).read("data", data).ok()) return {};
    return std::move(std::get<Message>(data).json);
}

bool fits(const std::string& json, const std::string& from, const std::string& to) {
    const auto room = DataLinkFrame::room(AsynchronousDataLink::maxMessageSize, from, to);
    // The two wrappings can make a text up to seven times as long. A text that has room even then is not
    // measured.
    constexpr std::size_t wrapping = 200, longest = 7;
    if (json.size() > room) return false;
    if (json.size() * longest + wrapping < room) return true;
    return protocol::toJson(protocol::Data{wrap(std::string(idLength, 'x'), json)}).size() <= room;
}

} // namespace interprocess::envelope
