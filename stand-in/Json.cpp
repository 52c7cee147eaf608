#include "Json.h"

#include <rapidjson/document.h>
#include <rapidjson/memorystream.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

std::string Json::quoted(std::string_view text) {
    using Utf8 = rapidjson::UTF8<>;
    rapidjson::StringBuffer valid;
    rapidjson::MemoryStream source(text.data(), text.size());
    while (source.Tell() < text.size()) {
        const auto begin = source.Tell();
        unsigned character = 0;
        if (!Utf8::Decode(source, &character)) {
            character = 0xFFFD;
            source.src_ = text.data() + begin + 1;
        }
        Utf8::Encode(valid, character);
    }
    rapidjson::StringBuffer result;
    rapidjson::Writer<rapidjson::StringBuffer>(result).String(valid.GetString(),
                                                              static_cast<unsigned>(valid.GetSize()));
    return {result.GetString(), result.GetSize()};
}

std::string textIn(const std::string& json, const char* name) {
    rapidjson::Document document;
    document.Parse<rapidjson::kParseIterativeFlag>(json.data(), json.size());
    if (document.HasParseError() || !document.IsObject()) return {};
    const auto it = document.FindMember(name);
    if (it == document.MemberEnd() || !it->value.IsString()) return {};
    return {it->value.GetString(), it->value.GetStringLength()};
}
