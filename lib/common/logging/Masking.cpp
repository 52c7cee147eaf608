#include "common/logging/Masking.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <utility>

namespace common {
namespace {

constexpr auto npos = std::string_view::npos;

// JSON within a JSON string has a backslash before each quote. One level deeper there are three, then seven.
// So the backslashes before a quote tell its level.
struct Quote {
    // The position after the quote.
    std::size_t end;
    std::size_t backslashes;
};

std::size_t skip(std::string_view text, std::size_t position, const char* characters) {
    return std::min(text.find_first_not_of(characters, position), text.size());
}

// The quote at this position, with its backslashes.
bool quoteAt(std::string_view text, std::size_t position, Quote& quote) {
    const auto mark = skip(text, position, "\\");
    if (mark == text.size() || text[mark] != '"') return false;
    quote = {mark + 1, mark - position};
    return true;
}

// The end of the string after this quote, or of the text when it was cut.
std::size_t stringEnd(std::string_view text, const Quote& opening) {
    const auto unit = opening.backslashes + 1;
    for (auto position = opening.end;;) {
        const auto mark = text.find('"', position);
        if (mark == npos) return text.size();
        auto first = mark;
        while (first > position && text[first - 1] == '\\') --first;
        // A quote within the string has an odd number of backslashes of its level. Each of them is written as
        // `unit` ones.
        if ((mark - first + 1) / unit % 2 == 1 || mark - first + 1 < unit) return mark + 1;
        position = mark + 1;
    }
}

// The end of the JSON value that starts at the position.
std::size_t valueEnd(std::string_view text, std::size_t position) {
    std::size_t depth = 0;
    while (position < text.size()) {
        if (Quote quote{}; quoteAt(text, position, quote)) {
            position = stringEnd(text, quote);
            if (depth == 0) return position;
            continue;
        }
        const char character = text[position];
        if (character == '\\') {
            position = skip(text, position, "\\");
            continue;
        }
        if (character == '{' || character == '[') {
            ++depth;
        } else if (character == '}' || character == ']') {
            if (depth == 0) return position;
            if (--depth == 0) return position + 1;
        } else if (character == ',' && depth == 0) {
            return position;
        }
        ++position;
    }
    return position;
}

// The end of {"sensitive": at the position, or npos. Backslashes may stand anywhere in it.
std::size_t sensitiveObjectAt(std::string_view text, std::size_t position) {
    for (const char expected : std::string_view(R"({"sensitive":)")) {
        position = skip(text, position, "\\");
        if (position == text.size() || text[position] != expected) return npos;
        ++position;
    }
    return position;
}

void appendWithoutBackslashes(std::string& out, std::string_view text) {
    std::copy_if(text.begin(), text.end(), std::back_inserter(out), [](char c) { return c != '\\'; });
}

} // namespace

void maskMessage(std::string& message) {
    // Most messages have neither. Two searches for one character are fast.
    if (message.find('{') == npos && message.find('\\') == npos) return;

    const std::string_view text = message;
    std::string out;
    out.reserve(text.size());
    std::size_t copied = 0;
    for (auto brace = text.find('{'); brace != npos; brace = text.find('{', brace + 1)) {
        const auto value = sensitiveObjectAt(text, brace);
        if (value == npos) continue;
        appendWithoutBackslashes(out, text.substr(copied, brace - copied));
        out += maskedValue;
        copied = std::min(text.find('}', valueEnd(text, skip(text, value, " "))), text.size());
        brace = copied;
    }
    appendWithoutBackslashes(out, text.substr(copied));
    message = std::move(out);
}

std::string maskJson(std::string_view json) {
    // "text" is also the clipboard's, which is often a password. An address may open a session.
    static constexpr std::array<std::string_view, 5> secretMembers{"password", "pinCode", "sensitive", "text",
                                                                   "url"};

    std::string out;
    out.reserve(json.size());
    std::size_t copied = 0;
    for (auto mark = json.find('"'); mark != npos; mark = json.find('"', mark + 1)) {
        const auto isName = [&](std::string_view name) {
            return json.compare(mark + 1, name.size(), name) == 0;
        };
        const auto name = std::find_if(secretMembers.begin(), secretMembers.end(), isName);
        if (name == secretMembers.end()) continue;
        Quote closing{};
        if (!quoteAt(json, mark + 1 + name->size(), closing)) continue;
        const auto colon = skip(json, closing.end, " \t\r\n");
        if (colon == json.size() || json[colon] != ':') continue;

        const auto value = skip(json, colon + 1, " \t\r\n");
        const auto quote = std::string(closing.backslashes, '\\') + '"';
        out.append(json.substr(copied, value - copied)).append(quote).append(maskedValue).append(quote);
        copied = valueEnd(json, value);
        mark = copied - 1;
    }
    return out.append(json.substr(copied));
}

std::string maskUrl(std::string_view url) {
    const auto query = url.find_first_of("?#");
    std::string shown(url.substr(0, query));
    const auto scheme = shown.find("://");
    const auto user = scheme == npos ? 0 : scheme + 3;
    const auto at = shown.rfind('@', shown.find('/', user));
    if (at != npos && at > user) shown.replace(user, at - user, maskedValue);
    if (query != npos) shown.append(1, url[query]).append(maskedValue);
    return shown;
}

} // namespace common
