#pragma once

#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>

#include "text/json/JsonValue.h"

// The JSON form of a variant of records: the members of the record, then "$" with the name of its type.
namespace persistence {

// The name of a type without its namespace.
template <typename T>
std::string_view shortTypeName() {
    // "... shortTypeName() [with T = interprocess::protocol::Ping; std::string_view = ...]"
    constexpr std::string_view function = __PRETTY_FUNCTION__;
    constexpr auto start = function.find("T = ") + 4;
    constexpr auto full = function.substr(start, function.find_first_of(";]", start) - start);
    return full.substr(full.rfind(':') + 1);
}

template <typename... Records>
bool toJsonValue(const std::variant<Records...>& choice, JsonValue& target, JsonAllocator& allocator) {
    return std::visit(
        [&](const auto& record) {
            using Record = std::decay_t<decltype(record)>;
            JsonValue members(rapidjson::kObjectType);
            if constexpr (!std::is_empty_v<Record>) {
                if (!toJsonValue(record, members, allocator)) return false;
            }
            const auto name = shortTypeName<Record>();
            members.AddMember("$", rapidjson::StringRef(name.data(), name.size()), allocator);
            target = members;
            return true;
        },
        choice);
}

// An absent member gets its default. The destination keeps its value when "$" is unknown or a member can't be
// read.
template <typename... Records>
bool fromJsonValue(const JsonValue& value, std::variant<Records...>& destination) {
    if (!value.IsObject()) return false;
    const auto tag = value.FindMember("$");
    if (tag == value.MemberEnd() || !tag->value.IsString()) return false;
    const std::string_view name = tag->value.GetString();
    // Some programs write the members into an object of their own, "$v".
    const auto apart = value.FindMember("$v");
    const JsonValue& members = apart == value.MemberEnd() ? value : apart->value;

    const auto readAs = [&](auto* type) {
        using Record = std::remove_pointer_t<decltype(type)>;
        if (name != shortTypeName<Record>()) return false;
        Record record;
        if constexpr (!std::is_empty_v<Record>) {
            if (!fromJsonValue(members, record)) return false;
        }
        destination.template emplace<Record>(std::move(record));
        return true;
    };
    return (readAs(static_cast<Records*>(nullptr)) || ...);
}

} // namespace persistence
