#include "text/json/Json.h"

#include <rapidjson/error/en.h>
#include <rapidjson/reader.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

namespace persistence {
namespace {

constexpr int MaxDepth = 1000;

// Ends the parsing when the nesting gets too deep. The reader calls these functions in place of the
// document's own.
class BoundedDocument : public rapidjson::Document {
public:
    bool tooDeep() const { return _depth > MaxDepth; }

    bool StartObject() { return ++_depth <= MaxDepth && rapidjson::Document::StartObject(); }
    bool StartArray() { return ++_depth <= MaxDepth && rapidjson::Document::StartArray(); }
    bool EndObject(rapidjson::SizeType count) { return --_depth, rapidjson::Document::EndObject(count); }
    bool EndArray(rapidjson::SizeType count) { return --_depth, rapidjson::Document::EndArray(count); }

private:
    int _depth = 0;
};

} // namespace

const char* readJson(const std::string& json, rapidjson::Document& document) {
    BoundedDocument parsed;
    rapidjson::Reader reader;
    auto parse = [&](rapidjson::Document&) {
        rapidjson::StringStream stream(json.c_str());
        // A document that is written again has the same numbers.
        constexpr auto flags = rapidjson::kParseIterativeFlag | rapidjson::kParseFullPrecisionFlag;
        return !reader.Parse<flags>(stream, parsed).IsError();
    };
    parsed.Populate(parse);
    document.Swap(parsed);
    if (!reader.HasParseError()) return nullptr;
    return parsed.tooDeep() ? "Nested too deeply." : rapidjson::GetParseError_En(reader.GetParseErrorCode());
}

std::string toJsonText(const JsonValue& value) {
    rapidjson::StringBuffer buffer;
    rapidjson::Writer<rapidjson::StringBuffer> writer(buffer);
    if (!value.Accept(writer)) return {};
    return {buffer.GetString(), buffer.GetSize()};
}

} // namespace persistence
