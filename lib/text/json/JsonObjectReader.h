#pragma once

#include "text/json/JsonValue.h"
#include "text/json/JsonVariant.h"

namespace persistence {

// Takes members out of a JSON object:
//
//     JsonObjectReader(object).read("url", url).read("history", history).ok()
//
// A member that is absent leaves its variable unchanged. So does a member with a wrong type or a number out
// of range, and ok() then returns false. Reading goes on after that.
class JsonObjectReader {
public:
    // A value that is no object is read like an empty object.
    explicit JsonObjectReader(const JsonValue& source) : _source(source) {}

    bool ok() const { return _ok; }

    // Reads any type that has a JSON form, also a record.
    template <typename T>
    JsonObjectReader& read(const char* name, T& value) {
        const auto* member = find(name);
        if (member && !fromJsonValue(*member, value)) _ok = false;
        return *this;
    }

private:
    // Returns null when there is no such member.
    const JsonValue* find(const char* name) const;

    const JsonValue& _source;
    bool _ok = true;
};

} // namespace persistence
