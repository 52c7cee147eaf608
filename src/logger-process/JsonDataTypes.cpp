#include "logger-process/JsonDataTypes.h"

#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include "text/json/Json.h"

namespace JsonDataTypes {
namespace {

using Writer = rapidjson::Writer<rapidjson::StringBuffer>;

struct Member {
    const char* name;
    const std::string& value;
};

void write(Writer& writer, std::initializer_list<Member> members) {
    for (const auto& [name, value] : members) {
        writer.Key(name);
        writer.String(value);
    }
}

} // namespace

std::string JsonLog::toJsonText() const {
    rapidjson::StringBuffer text;
    Writer writer(text);
    writer.StartObject();
    write(writer, {{"time", time},
                   {"processId", processId},
                   {"threadId", threadId},
                   {"level", level},
                   {"app", app},
                   {"facility", facility},
                   {"message", message}});
    writer.EndObject();
    return text.GetString();
}

std::string JsonRecords::toJsonText() const {
    rapidjson::StringBuffer text;
    Writer writer(text);
    writer.StartObject();
    write(writer, {{"installationId", installationId},
                   {"component", component},
                   {"computerId", computerId},
                   {"sessionId", sessionId}});
    writer.Key("events");
    writer.StartArray();
    for (const auto& event : events) writer.RawValue(event.data(), event.size(), rapidjson::kObjectType);
    writer.EndArray();
    write(writer, {{"platform", platform}, {"companyId", companyId}});
    writer.EndObject();
    return text.GetString();
}

bool isJsonObject(const std::string& text) {
    rapidjson::Document document;
    // The JSON reader would stop at a zero byte.
    return text.find('\0') == std::string::npos && !persistence::readJson(text, document) &&
           document.IsObject();
}

} // namespace JsonDataTypes
