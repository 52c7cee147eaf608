#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

// Writes a JSON object: Json{{"number", 3}, {"name", "a \"b\""}, {"list", listOfJson}}.
class Json {
public:
    // A value can be a text, a number, a bool, another object, or a list of these.
    struct Member {
        template <class Value>
        Member(std::string_view name, const Value& value) {
            put(name);
            text += ':';
            put(value);
        }
        std::string text;

    private:
        template <class Value>
        void put(const Value& value) {
            if constexpr (std::is_same_v<Value, bool>) {
                text += value ? "true" : "false";
            } else if constexpr (std::is_arithmetic_v<Value>) {
                text += std::to_string(value);
            } else if constexpr (std::is_same_v<Value, Json>) {
                text += value.text();
            } else if constexpr (std::is_convertible_v<const Value&, std::string_view>) {
                text += quoted(value);
            } else {
                text += '[';
                for (const auto& each : value) {
                    if (text.back() != '[') text += ',';
                    put(each);
                }
                text += ']';
            }
        }
    };

    Json(std::initializer_list<Member> members) {
        for (const auto& member : members) add(member);
    }
    // For an object that is already JSON text.
    static Json written(std::string text) {
        Json json{};
        json._text = std::move(text);
        return json;
    }

    void add(const Member& member) {
        _text.pop_back();
        if (_text.size() > 1) _text += ',';
        _text += member.text + '}';
    }

    const std::string& text() const { return _text; }

private:
    // Invalid UTF-8 is replaced by the replacement character.
    static std::string quoted(std::string_view text);

    std::string _text = "{}";
};

// Returns the text of a member. Empty when the text is no JSON object or has no such member.
std::string textIn(const std::string& json, const char* name);
