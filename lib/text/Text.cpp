#include "text/Text.h"

#include <cstdint>

namespace text {
namespace {

constexpr bool isHighSurrogate(char32_t unit) {
    return unit >= 0xD800 && unit <= 0xDBFF;
}
constexpr bool isLowSurrogate(char32_t unit) {
    return unit >= 0xDC00 && unit <= 0xDFFF;
}

// Calls `emit` with every code point of a wide text or of UTF-16. Surrogate pairs are joined in both, since
// wide text may hold UTF-16 units that were widened one by one. A high surrogate without its partner takes
// the next unit with it.
template <typename Char, typename Emit>
void forEachCodePoint(std::basic_string_view<Char> text, Emit emit) {
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto unit = static_cast<char32_t>(text[i]);
        if (isHighSurrogate(unit)) {
            if (++i == text.size()) return;
            const auto low = static_cast<char32_t>(text[i]);
            if (isLowSurrogate(low)) emit(0x10000 + ((unit - 0xD800) << 10) + (low - 0xDC00));
        } else if (!isLowSurrogate(unit) && unit <= 0x10FFFF) {
            emit(unit);
        }
    }
}

void appendUtf8(std::string& out, char32_t point) {
    const auto continuation = [&](int shift) { out += static_cast<char>(0x80 | ((point >> shift) & 0x3F)); };
    if (point < 0x80) {
        out += static_cast<char>(point);
    } else if (point < 0x800) {
        out += static_cast<char>(0xC0 | (point >> 6));
        continuation(0);
    } else if (point < 0x10000) {
        out += static_cast<char>(0xE0 | (point >> 12));
        continuation(6);
        continuation(0);
    } else {
        out += static_cast<char>(0xF0 | (point >> 18));
        continuation(12);
        continuation(6);
        continuation(0);
    }
}

void appendUtf16(std::u16string& out, char32_t point) {
    if (point < 0x10000) {
        out += static_cast<char16_t>(point);
        return;
    }
    out += static_cast<char16_t>(0xD800 + ((point - 0x10000) >> 10));
    out += static_cast<char16_t>(0xDC00 + ((point - 0x10000) & 0x3FF));
}

} // namespace

std::string toUtf8(std::wstring_view wide) {
    std::string out;
    out.reserve(wide.size());
    forEachCodePoint(wide, [&](char32_t point) { appendUtf8(out, point); });
    return out;
}

std::wstring toWide(std::string_view utf8) {
    std::wstring out;
    out.reserve(utf8.size());
    for (std::size_t i = 0; i < utf8.size(); ++i) {
        const auto lead = static_cast<std::uint8_t>(utf8[i]);
        if (lead < 0x80) {
            out += static_cast<wchar_t>(lead);
            continue;
        }
        const int following = lead >= 0xC2 && lead <= 0xDF   ? 1
                              : lead >= 0xE0 && lead <= 0xEF ? 2
                              : lead >= 0xF0 && lead <= 0xF4 ? 3
                                                             : 0;
        if (following == 0) continue;

        // The second byte has a narrower range where it would make an over-long form, a surrogate or a value
        // beyond U+10FFFF.
        std::uint8_t lowest = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
        std::uint8_t highest = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
        char32_t point = lead & (0x3F >> following);
        int read = 0;
        while (read < following && ++i < utf8.size()) {
            const auto byte = static_cast<std::uint8_t>(utf8[i]);
            if (byte < lowest || byte > highest) break;
            lowest = 0x80;
            highest = 0xBF;
            point = (point << 6) | (byte & 0x3F);
            ++read;
        }
        if (read == following) out += static_cast<wchar_t>(point);
    }
    return out;
}

std::string_view beginningOf(std::string_view utf8, std::size_t mostBytes) {
    if (utf8.size() <= mostBytes) return utf8;
    while (mostBytes > 0 && (utf8[mostBytes] & 0xC0) == 0x80) --mostBytes;
    return utf8.substr(0, mostBytes);
}

std::u16string toUtf16(std::wstring_view wide) {
    std::u16string out;
    out.reserve(wide.size());
    forEachCodePoint(wide, [&](char32_t point) { appendUtf16(out, point); });
    return out;
}

std::wstring fromUtf16(std::u16string_view utf16) {
    std::wstring out;
    out.reserve(utf16.size());
    forEachCodePoint(utf16, [&](char32_t point) { out += static_cast<wchar_t>(point); });
    return out;
}

} // namespace text
