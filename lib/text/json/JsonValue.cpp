#include "text/json/JsonValue.h"

#include "text/Text.h"

namespace persistence {

bool toJsonValue(const std::string& value, JsonValue& target, JsonAllocator& allocator) {
    target.SetString(value, allocator);
    return true;
}

bool toJsonValue(const std::wstring& value, JsonValue& target, JsonAllocator& allocator) {
    return toJsonValue(text::toUtf8(value), target, allocator);
}

bool toJsonValue(const std::map<std::string, std::string>& map, JsonValue& target, JsonAllocator& allocator) {
    target.SetObject();
    for (const auto& [name, text] : map) {
        target.AddMember(JsonValue(name, allocator), JsonValue(text, allocator), allocator);
    }
    return true;
}

bool fromJsonValue(const JsonValue& value, std::string& destination) {
    if (!value.IsString()) return false;
    destination.assign(value.GetString(), value.GetStringLength());
    return true;
}

bool fromJsonValue(const JsonValue& value, std::wstring& destination) {
    if (!value.IsString()) return false;
    destination = text::toWide({value.GetString(), value.GetStringLength()});
    return true;
}

bool fromJsonValue(const JsonValue& object, std::map<std::string, std::string>& destination) {
    if (!object.IsObject()) return false;
    for (const auto& member : object.GetObject()) {
        if (!member.value.IsString()) return false;
        destination[{member.name.GetString(), member.name.GetStringLength()}] = {
            member.value.GetString(), member.value.GetStringLength()};
    }
    return true;
}

} // namespace persistence
