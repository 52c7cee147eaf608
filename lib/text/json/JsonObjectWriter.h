#pragma once

#include <optional>

#include "text/json/JsonValue.h"
#include "text/json/JsonVariant.h"

namespace persistence {

// Fills a JSON object member by member:
//
//     JsonObjectWriter(object, allocator).write("url", url).write("history", history).ok()
//
// When a value can't be written, ok() returns false and nothing more is added: the object is then incomplete.
// Names must be constants that outlive the document.
class JsonObjectWriter {
public:
    JsonObjectWriter(JsonValue& target, JsonAllocator& allocator);

    bool ok() const { return _ok; }

    // Writes any type that has a JSON form, also a record.
    template <typename T>
    JsonObjectWriter& write(const char* name, const T& value) {
        if (!_ok) return *this;
        JsonValue json;
        _ok = toJsonValue(value, json, _allocator);
        if (_ok) add(name, json);
        return *this;
    }
    // An empty optional writes no member.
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
