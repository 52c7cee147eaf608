#include "LogBatch.h"

#include <rapidjson/memorystream.h>
#include <rapidjson/reader.h>

namespace {

// Finds the first and last byte of each object in the list "events".
class EventFinder : public rapidjson::BaseReaderHandler<rapidjson::UTF8<>, EventFinder> {
public:
    EventFinder(std::string_view text, const rapidjson::MemoryStream& stream)
        : _text(text), _stream(stream) {}

    std::vector<std::string_view> events;
    bool hasList = false;

    bool Default() { return _depth != listDepth || !_isInList; }
    bool Key(const char* name, rapidjson::SizeType length, bool) {
        const std::string_view key(name, length);
        if (_depth == 1) _isInRecords = key == "Records";
        if (_depth == 2) _isEvents = _isInRecords && key == "events";
        return true;
    }
    bool StartObject() {
        if (_isInList && _depth == listDepth) _begin = _stream.Tell();
        ++_depth;
        return true;
    }
    bool EndObject(rapidjson::SizeType) {
        --_depth;
        if (_isInList && _depth == listDepth)
            events.push_back(_text.substr(_begin, _stream.Tell() + 1 - _begin));
        return true;
    }
    bool StartArray() {
        if (_depth == listDepth && _isInList) return false;
        if (_depth == 2 && _isEvents) _isInList = hasList = true;
        ++_depth;
        return true;
    }
    bool EndArray(rapidjson::SizeType) {
        --_depth;
        if (_depth == 2) _isInList = false;
        return true;
    }

private:
    static constexpr int listDepth = 3;

    const std::string_view _text;
    const rapidjson::MemoryStream& _stream;
    std::size_t _begin = 0;
    int _depth = 0;
    bool _isInRecords = false;
    bool _isEvents = false;
    bool _isInList = false;
};

} // namespace

std::optional<std::vector<std::string_view>> eventsOf(std::string_view batch) {
    rapidjson::MemoryStream stream(batch.data(), batch.size());
    EventFinder finder(batch, stream);
    // The recursive parser would need too much stack for deeply nested texts.
    const auto result = rapidjson::Reader().Parse<rapidjson::kParseIterativeFlag>(stream, finder);
    if (result.IsError() || !finder.hasList) return std::nullopt;
    return std::move(finder.events);
}
