#pragma once

#include <optional>

#include <boost/optional.hpp>

#include "text/json/JsonValue.h"
#include "text/json/JsonVariant.h"

namespace persistence {

// Fills a JSON object member by member:
//
//     JsonObjectWriter(object, allocator).writeString("url", url).writeBool("history", history).ok()
//
// When a value can't be written, ok() returns false and nothing more is added: the object is then incomplete.
// Names must be constants that outlive the document.
class JsonObjectWriter {
public:
    JsonObjectWriter(JsonValue& target, JsonAllocator& allocator);

    bool ok() const { return _ok; }

    using StringList = std::vector<std::string>;
    using StringMap = std::map<std::string, std::string>;
    using Bytes = std::vector<std::uint8_t>;

    JsonObjectWriter& writeString(const char* name, const std::string& value) { return write(name, value); }
    JsonObjectWriter& writeWideString(const char* name, const std::wstring& value) {
        return write(name, value);
    }
    JsonObjectWriter& writeBool(const char* name, bool value) { return write(name, value); }
    JsonObjectWriter& writeInt(const char* name, std::int32_t value) { return write(name, value); }
    JsonObjectWriter& writeInt64(const char* name, std::int64_t value) { return write(name, value); }
    JsonObjectWriter& writeUInt(const char* name, std::uint32_t value) { return write(name, value); }
    JsonObjectWriter& writeUInt16(const char* name, std::uint16_t value) { return write(name, value); }
    JsonObjectWriter& writeUInt8(const char* name, std::uint8_t value) { return write(name, value); }
    JsonObjectWriter& writeDouble(const char* name, double value) { return write(name, value); }
    JsonObjectWriter& writeStringList(const char* name, const StringList& value) {
        return write(name, value);
    }
    JsonObjectWriter& writeStringMap(const char* name, const StringMap& value) { return write(name, value); }
    JsonObjectWriter& writeBytes(const char* name, const Bytes& value) { return write(name, value); }
    // An empty optional writes no member.
    template <typename Text>
    JsonObjectWriter& writeOptionalSensitive(
        const char* name, const boost::optional<interprocess::ipcmessages::Sensitive<Text>>& value) {
        const auto* text = value.get_ptr();
        return text ? write(name, *text) : *this;
    }

    // Writes any type that has a JSON form, also a record.
    template <typename T>
    JsonObjectWriter& write(const char* name, const T& value) {
        if (!_ok) return *this;
        JsonValue json;
        _ok = toJsonValue(value, json, _allocator);
        if (_ok) add(name, json);
        return *this;
    }
    template <typename Text>
    JsonObjectWriter& write(const char* name,
                            const boost::optional<interprocess::ipcmessages::Sensitive<Text>>& value) {
        return writeOptionalSensitive(name, value);
    }
    template <typename T>
    JsonObjectWriter& write(const char* name, const std::optional<T>& value) {
        return value ? write(name, *value) : *this;
    }

private:
    void add(const char* name, JsonValue& value);

    JsonValue& _target;
    JsonAllocator& _allocator;
    bool _ok = true;
};

} // namespace persistence
