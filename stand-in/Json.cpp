#include "Json.h"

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
