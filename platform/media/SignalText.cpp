/*
 * Reads and writes the JSON text of the signals that a session exchanges through its network.
 * Reading needs both type and data, and ignores other members.
 */
#include "platform/media/SignalText.h"

#include <cstring>

#include <rapidjson/document.h>
#include <rapidjson/writer.h>

namespace platform::media {

std::optional<Signal> readSignal(const char* json) {
    rapidjson::Document document;
    // The text may be nested very deeply, so don't parse by recursion. Pass its length: the check of the
    // encoding could otherwise read beyond the end.
    constexpr unsigned flags = rapidjson::kParseIterativeFlag | rapidjson::kParseValidateEncodingFlag;
    document.Parse<flags>(json, std::strlen(json));
    if (document.HasParseError() || !document.IsObject()) return std::nullopt;
    // Gives nothing for a member that is missing or is no string. The length is passed on, because
    // a JSON string may contain a zero character, at which a plain C string would end.
    const auto textOf = [&](const char* name) -> std::optional<std::string> {
        const auto member = document.FindMember(name);
        if (member == document.MemberEnd() || !member->value.IsString()) return std::nullopt;
        return std::string(member->value.GetString(), member->value.GetStringLength());
    };
    const auto type = textOf("type"), data = textOf("data");
    if (!type || !data) return std::nullopt;
    return Signal{*type, *data};
}

std::string writeSignal(const Signal& signal) {
    rapidjson::StringBuffer buffer;
    rapidjson::Writer<rapidjson::StringBuffer> writer(buffer);
    const auto write = [&](const std::string& text) {
        writer.String(text.data(), static_cast<rapidjson::SizeType>(text.size()));
    };
    writer.StartObject();
    writer.Key("type");
    write(signal.type);
    writer.Key("data");
    write(signal.data);
    writer.EndObject();
    // Nothing is cut off here, as the writer escapes a zero character inside a string.
    return buffer.GetString();
}

} // namespace platform::media
