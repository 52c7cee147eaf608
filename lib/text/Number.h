#pragma once

#include <charconv>
#include <optional>
#include <string_view>

namespace text {

// Reads a text that is a number and nothing else, in the same form in every language. Returns nothing for a
// blank or a plus sign, and for a number that the type can't hold.
template <typename Number>
std::optional<Number> toNumber(std::string_view text) {
    Number number{};
    const auto end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, number);
    return error == std::errc() && rest == end ? std::optional(number) : std::nullopt;
}

} // namespace text
