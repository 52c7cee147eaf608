#pragma once

#include <optional>

#include <boost/optional.hpp>

#include "text/json/JsonValue.h"
#include "text/json/JsonVariant.h"

namespace persistence {

// Takes members out of a JSON object:
//
//     JsonObjectReader(object).readString("url", url).readBool("history", history).ok()
//
// A member that is absent leaves its variable unchanged. So does a member with a wrong type or a number out
// of range, and ok() then returns false. Reading goes on after that.
class JsonObjectReader {
public:
    // A value that is no object is read like an empty object.
    explicit JsonObjectReader(const JsonValue& source) : _source(source) {}

    bool ok() const { return _ok; }

    JsonObjectReader& readString(const char* name, std::string& value) { return read(name, value); }
    JsonObjectReader& readWideString(const char* name, std::wstring& value) { return read(name, value); }
    JsonObjectReader& readBool(const char* name, bool& value) { return read(name, value); }
    JsonObjectReader& readInt(const char* name, std::int32_t& value) { return read(name, value); }
    JsonObjectReader& readInt64(const char* name, std::int64_t& value) { return read(name, value); }
    JsonObjectReader& readUInt(const char* name, std::uint32_t& value) { return read(name, value); }
    JsonObjectReader& readUInt16(const char* name, std::uint16_t& value) { return read(name, value); }
    JsonObjectReader& readUInt8(const char* name, std::uint8_t& value) { return read(name, value); }
    JsonObjectReader& readStringList(const char* name, std::vector<std::string>& value) {
        return read(name, value);
    }
    JsonObjectReader& readBytes(const char* name, std::vector<std::uint8_t>& value) {
        return read(name, value);
    }
    // JSON null is read as an empty optional.
    template <typename Text>
    JsonObjectReader& readOptionalSensitive(
        const char* name, boost::optional<interprocess::ipcmessages::Sensitive<Text>>& value) {
        const auto* member = find(name);
        if (!member || member->IsNull()) return *this;
        interprocess::ipcmessages::Sensitive<Text> read;
        if (fromJsonValue(*member, read)) {
            value = std::move(read);
        } else {
            _ok = false;
        }
        return *this;
    }

    // Reads any type that has a JSON form, also a record.
    template <typename T>
    JsonObjectReader& read(const char* name, T& value) {
        const auto* member = find(name);
        if (member && !fromJsonValue(*member, value)) _ok = false;
        return *this;
    }
    template <typename Text>
    JsonObjectReader& read(const char* name,
                           boost::optional<interprocess::ipcmessages::Sensitive<Text>>& value) {
        return readOptionalSensitive(name, value);
    }
    template <typename T>
    JsonObjectReader& read(const char* name, std::optional<T>& value) {
        return find(name) ? read(name, value.emplace()) : *this;
    }

private:
    // Returns null when there is no such member.
    const JsonValue* find(const char* name) const;

    const JsonValue& _source;
    bool _ok = true;
};

} // namespace persistence
