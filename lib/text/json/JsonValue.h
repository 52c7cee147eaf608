#pragma once

#include <cstdint>
#include <limits>
#include <map>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "text/json/Json.h"
#include "text/json/Sensitive.h"

// The JSON form of single values. Writing fails only for a number that JSON cannot express. Reading accepts
// exactly the form that writing gives, within the range of the destination; on failure the destination keeps
// its value. A record has the same two functions in its own namespace, see JsonRecord.h.
namespace persistence {

bool toJsonValue(const std::string& value, JsonValue& target, JsonAllocator& allocator);
bool toJsonValue(const std::wstring& value, JsonValue& target, JsonAllocator& allocator);
bool fromJsonValue(const JsonValue& value, std::string& destination);
bool fromJsonValue(const JsonValue& value, std::wstring& destination);

bool toJsonValue(const std::map<std::string, std::string>& map, JsonValue& target, JsonAllocator& allocator);
// Fails at the first entry that is not text. The entries before it stay in the map.
bool fromJsonValue(const JsonValue& object, std::map<std::string, std::string>& destination);

template <typename T>
using IfNumber = std::enable_if_t<std::is_arithmetic_v<T> || std::is_enum_v<T>, bool>;

template <typename Number>
IfNumber<Number> toJsonValue(Number value, JsonValue& target, JsonAllocator&) {
    if constexpr (std::is_same_v<Number, bool>) {
        target.SetBool(value);
    } else if constexpr (std::is_floating_point_v<Number>) {
        if (!(value - value == 0)) return false; // infinite, or not a number
        target.SetDouble(value);
    } else if constexpr (std::is_unsigned_v<Number>) {
        target.SetUint64(value);
    } else {
        target.SetInt64(static_cast<std::int64_t>(value));
    }
    return true;
}

template <typename Number>
IfNumber<Number> fromJsonValue(const JsonValue& value, Number& destination) {
    if constexpr (std::is_enum_v<Number>) {
        auto number = static_cast<std::underlying_type_t<Number>>(destination);
        if (!fromJsonValue(value, number)) return false;
        destination = static_cast<Number>(number);
    } else if constexpr (std::is_same_v<Number, bool>) {
        if (!value.IsBool()) return false;
        destination = value.GetBool();
    } else {
        // Numbers with a fraction or an exponent are no integers, whatever their value.
        static_assert(std::is_integral_v<Number> && (std::is_signed_v<Number> || sizeof(Number) < 8));
        if (!value.IsInt64() || value.GetInt64() < std::int64_t{std::numeric_limits<Number>::min()} ||
            value.GetInt64() > std::int64_t{std::numeric_limits<Number>::max()}) {
            return false;
        }
        destination = static_cast<Number>(value.GetInt64());
    }
    return true;
}

template <typename Text>
bool toJsonValue(const interprocess::ipcmessages::Sensitive<Text>& value, JsonValue& target,
                 JsonAllocator& allocator) {
    JsonValue text;
    toJsonValue(value.value, text, allocator);
    target.SetObject().AddMember("sensitive", text, allocator);
    return true;
}

template <typename Text>
bool fromJsonValue(const JsonValue& value, interprocess::ipcmessages::Sensitive<Text>& destination) {
    if (!value.IsObject()) return false;
    const auto member = value.FindMember("sensitive");
    Text text;
    if (member != value.MemberEnd() && !fromJsonValue(member->value, text)) return false;
    destination.value = std::move(text);
    return true;
}

template <typename T>
bool toJsonValue(const std::vector<T>& list, JsonValue& target, JsonAllocator& allocator) {
    target.SetArray().Reserve(static_cast<rapidjson::SizeType>(list.size()), allocator);
    for (const auto& element : list) {
        JsonValue value;
        if (!toJsonValue(element, value, allocator)) return false;
        target.PushBack(value, allocator);
    }
    return true;
}

template <typename T>
bool fromJsonValue(const JsonValue& value, std::vector<T>& destination) {
    if (!value.IsArray()) return false;
    std::vector<T> list(value.Size());
    for (rapidjson::SizeType i = 0; i < value.Size(); ++i) {
        if (!fromJsonValue(value[i], list[i])) return false;
    }
    destination = std::move(list);
    return true;
}

// JSON null stands for an empty optional.
template <typename T>
bool fromJsonValue(const JsonValue& value, std::optional<T>& destination) {
    if (value.IsNull()) {
        destination.reset();
        return true;
    }
    T read;
    if (!fromJsonValue(value, read)) return false;
    destination = std::move(read);
    return true;
}

} // namespace persistence
