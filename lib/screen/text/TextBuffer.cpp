#include "screen/text/TextBuffer.h"

#include <algorithm>
#include <cstdint>
#include <cwctype>

namespace {

constexpr bool isHighSurrogate(std::uint32_t point) {
    return point >= 0xD800 && point < 0xDC00;
}
constexpr bool isLowSurrogate(std::uint32_t point) {
    return point >= 0xDC00 && point < 0xE000;
}

// One character, and the rest of the text.
struct Reading {
    std::uint32_t point;
    std::size_t size;
};

Reading readWide(std::wstring_view text) {
    const auto first = static_cast<std::uint32_t>(text[0]);
    if (isHighSurrogate(first) && text.size() > 1) {
        const auto second = static_cast<std::uint32_t>(text[1]);
        if (isLowSurrogate(second)) return {0x10000 + ((first - 0xD800) << 10) + (second - 0xDC00), 2};
    }
    const bool isReadable = !isHighSurrogate(first) && !isLowSurrogate(first) && first < 0x110000;
    return {isReadable ? first : '?', 1};
}

Reading readUtf8(std::string_view text) {
    const auto first = static_cast<std::uint8_t>(text[0]);
    if (first < 0x80) return {first, 1};
    const std::size_t size = first >= 0xFC   ? 6
                             : first >= 0xF8 ? 5
                             : first >= 0xF0 ? 4
                             : first >= 0xE0 ? 3
                                             : 2;
    if (first < 0xC0 || first > 0xFD || text.size() < size) return {'?', 1};
    std::uint32_t point = first & (0x7F >> size);
    for (std::size_t i = 1; i < size; ++i) {
        const auto next = static_cast<std::uint8_t>(text[i]);
        if ((next & 0xC0) != 0x80) return {'?', 1};
        point = point << 6 | (next & 0x3F);
    }
    // Only the shortest encoding of a character is valid.
    constexpr std::uint32_t least[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool isReadable = size <= 4 && point >= least[size] && point < 0x110000 &&
                            !isHighSurrogate(point) && !isLowSurrogate(point);
    return {isReadable ? point : '?', size};
}

} // namespace

std::size_t QDMToUtf8(char* room, std::size_t capacity, std::wstring_view text) {
    QDMTextBuffer<char> buffer(room, capacity);
    while (!text.empty()) {
        const auto [point, size] = readWide(text);
        text.remove_prefix(size);
        const int following = point < 0x80 ? 0 : point < 0x800 ? 1 : point < 0x10000 ? 2 : 3;
        constexpr std::uint32_t marks[] = {0, 0xC0, 0xE0, 0xF0};
        buffer.Put(static_cast<char>(marks[following] | point >> 6 * following));
        for (int i = following - 1; i >= 0; --i) {
            buffer.Put(static_cast<char>(0x80 | (point >> 6 * i & 0x3F)));
        }
    }
    return buffer.Finish();
}

std::size_t QDMFromUtf8(wchar_t* room, std::size_t capacity, std::string_view text) {
    QDMTextBuffer<wchar_t> buffer(room, capacity);
    while (!text.empty()) {
        const auto [point, size] = readUtf8(text);
        text.remove_prefix(size);
        buffer.Put(static_cast<wchar_t>(point));
    }
    return buffer.Finish();
}

std::size_t QDMReplaceAll(char* room, std::size_t capacity, std::string_view text, std::string_view pattern,
                          std::string_view replacement) {
    QDMTextBuffer<char> buffer(room, capacity);
    for (std::size_t place; !pattern.empty() && (place = text.find(pattern)) != text.npos;) {
        buffer.Put(text.substr(0, place));
        buffer.Put(replacement);
        text.remove_prefix(place + pattern.size());
    }
    buffer.Put(text);
    return buffer.Finish();
}

bool QDMEqualsIgnoringCase(std::wstring_view a, std::wstring_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](wchar_t x, wchar_t y) {
        return std::towlower(static_cast<std::wint_t>(x)) == std::towlower(static_cast<std::wint_t>(y));
    });
}
