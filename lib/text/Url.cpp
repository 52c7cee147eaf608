#include "text/Url.h"

#include <algorithm>

#include "text/IgnoreCase.h"

namespace common::util {
namespace {

constexpr bool isDigit(char c) {
    return c >= '0' && c <= '9';
}
constexpr bool isLower(char c) {
    return c >= 'a' && c <= 'z';
}
constexpr bool isUpper(char c) {
    return c >= 'A' && c <= 'Z';
}

constexpr bool isHostCharacter(char c) {
    return isLower(c) || isDigit(c) || c == '.' || c == '-';
}
constexpr bool isEndingCharacter(char c) {
    return isLower(c) || c == '.';
}
constexpr bool isPathCharacter(char c) {
    return isLower(c) || isUpper(c) || isDigit(c) || c == '_' || c == '/' || c == ' ' || c == '.' || c == '-';
}

} // namespace

bool opensInBrowser(std::string_view url) {
    const auto startsWith = [url](std::string_view scheme) {
        return equalsIgnoringCase(std::string(url.substr(0, scheme.size())), std::string(scheme));
    };
    return startsWith("https://") || startsWith("http://");
}

// Only the first two characters of the ending are checked: the path after it may hold all the others.
bool isWebAddress(std::string_view url) {
    for (const std::string_view scheme : {"http://", "https://"}) {
        if (url.substr(0, scheme.size()) == scheme) {
            url.remove_prefix(scheme.size());
            break;
        }
    }
    if (!std::all_of(url.begin(), url.end(), isPathCharacter)) return false;
    for (std::size_t i = 0; i + 2 < url.size() && isHostCharacter(url[i]); ++i) {
        if (i > 0 && url[i] == '.' && isEndingCharacter(url[i + 1]) && isEndingCharacter(url[i + 2]))
            return true;
    }
    return false;
}

std::string urlEncode(std::string_view text) {
    static constexpr std::string_view digits = "0123456789ABCDEF";
    static constexpr std::string_view plainMarks = "-._~";
    std::string encoded;
    for (const char c : text) {
        if (isLower(c) || isUpper(c) || isDigit(c) || plainMarks.find(c) != std::string_view::npos) {
            encoded += c;
        } else {
            const auto byte = static_cast<unsigned char>(c);
            encoded.append({'%', digits[byte >> 4], digits[byte & 0x0F]});
        }
    }
    return encoded;
}

} // namespace common::util
