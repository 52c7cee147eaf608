#include "text/json/Json.h"

#include <rapidjson/error/en.h>
#include <rapidjson/reader.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <cmath>
#include <cstdint>

#include "text/Number.h"

namespace persistence {
namespace {

// Ends the parsing when the nesting gets too deep. The JSON reader calls these functions in place of those of
// rapidjson::Document.
class BoundedDocument : public rapidjson::Document {
public:
    explicit BoundedDocument(int mostLevels) : _mostLevels(mostLevels) {}

    bool tooDeep() const { return _depth > _mostLevels; }

    bool StartObject() { return ++_depth <= _mostLevels && rapidjson::Document::StartObject(); }
    bool StartArray() { return ++_depth <= _mostLevels && rapidjson::Document::StartArray(); }
    bool EndObject(rapidjson::SizeType count) { return --_depth, rapidjson::Document::EndObject(count); }
    bool EndArray(rapidjson::SizeType count) { return --_depth, rapidjson::Document::EndArray(count); }

    // The numbers that the JSON reader makes itself can differ in the last digit, and its exact mode is wrong
    // for 0e60. These numbers stay the same when the document is written again.
    bool RawNumber(const char* text, rapidjson::SizeType length, bool) {
        const std::string_view number(text, length);
        if (const auto integer = text::toNumber<std::int64_t>(number)) return Int64(*integer);
        if (const auto large = text::toNumber<std::uint64_t>(number)) return Uint64(*large);
        if (const auto real = text::toNumber<double>(number)) return std::isfinite(*real) && Double(*real);
        // The number is too great for a double, or so small that it counts as 0.
        const auto wide = text::toNumber<long double>(number);
        return wide && std::abs(*wide) < 1 && Double(0);
    }

private:
    const int _mostLevels;
    int _depth = 0;
};

} // namespace

const char* readJson(const std::string& json, rapidjson::Document& document, int mostLevels) {
    BoundedDocument parsed(mostLevels);
    rapidjson::Reader reader;
    auto parse = [&](rapidjson::Document&) {
        rapidjson::StringStream stream(json.c_str());
        constexpr auto flags = rapidjson::kParseIterativeFlag | rapidjson::kParseNumbersAsStringsFlag;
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
