#include "screen/text/Format.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <string_view>

#include "screen/text/String.h"
#include "screen/text/TextBuffer.h"

namespace {

// The part between the percent sign and the letter.
struct Conversion {
    std::string_view flags() const { return {flag, flagCount}; }
    bool has(char one) const { return flags().find(one) != std::string_view::npos; }

    char flag[5];
    std::size_t flagCount = 0;
    int width = 0;
    // Negative when none is given.
    int precision = -1;
    // The size of an integer in bytes.
    std::size_t size = sizeof(int);
    // The prefix "h", and "l" or "w".
    bool isShort = false;
    bool isLong = false;
};

// The largest width and precision that the buffer has room for.
constexpr int longestWidth = 640;
constexpr int highestPrecision = 310;

template <typename Char>
class Formatter {
public:
    Formatter(Char* room, std::size_t capacity, const Char* format)
        : _target(room, capacity), _next(format) {}

    std::size_t run(std::va_list& arguments) {
        while (*_next) {
            const Char character = *_next++;
            if (character != '%') {
                _target.Put(character);
            } else if (*_next == '%') {
                _target.Put(*_next++);
            } else {
                const auto conversion = read(arguments);
                if (*_next) convert(conversion, *_next++, arguments);
            }
        }
        return _target.Finish();
    }

private:
    Conversion read(std::va_list& arguments) {
        Conversion conversion;
        constexpr std::string_view flags = "-+ #0";
        for (; *_next && *_next < 0x7F && flags.find(static_cast<char>(*_next)) != flags.npos; ++_next) {
            const char flag = static_cast<char>(*_next);
            if (!conversion.has(flag)) conversion.flag[conversion.flagCount++] = flag;
        }
        conversion.width = readNumber(arguments);
        if (skip(".")) conversion.precision = readNumber(arguments);
        readSize(conversion);
        return conversion;
    }

    int readNumber(std::va_list& arguments) {
        if (skip("*")) return va_arg(arguments, int);
        int number = 0;
        for (; *_next >= '0' && *_next <= '9'; ++_next) {
            number = std::min(number * 10 + static_cast<int>(*_next - '0'), 1 << 20);
        }
        return number;
    }

    void readSize(Conversion& conversion) {
        constexpr std::pair<const char*, std::size_t> sizes[] = {
            {"I64", 8}, {"I32", 4}, {"I", sizeof(void*)}, {"ll", 8}, {"z", sizeof(void*)}, {"hh", 1}};
        for (const auto& [text, size] : sizes) {
            if (!skip(text)) continue;
            conversion.size = size;
            return;
        }
        if (skip("h")) {
            conversion.isShort = true;
            conversion.size = sizeof(short);
        } else if (skip("l") || skip("w")) {
            conversion.isLong = true;
            conversion.size = sizeof(long);
        }
    }

    bool skip(std::string_view text) {
        for (std::size_t i = 0; i < text.size(); ++i) {
            if (_next[i] != static_cast<Char>(text[i])) return false;
        }
        _next += text.size();
        return true;
    }

    void convert(const Conversion& conversion, Char letter, std::va_list& arguments) {
        constexpr bool isWide = sizeof(Char) > 1;
        const bool isOther =
            letter == 'S' || letter == 'C' || (isWide ? conversion.isShort : conversion.isLong);
        switch (letter) {
            case 'd':
            case 'i':
                return putNumber(conversion, 'd', takeSigned(conversion.size, arguments));
            case 'u':
            case 'o':
            case 'x':
            case 'X':
                return putNumber(conversion, static_cast<char>(letter),
                                 takeUnsigned(conversion.size, arguments));
            case 'p': {
                auto pointer = conversion;
                pointer.precision = 8;
                return putNumber(pointer, 'X',
                                 reinterpret_cast<unsigned long long>(va_arg(arguments, void*)));
            }
            case 'e':
            case 'E':
            case 'f':
            case 'F':
            case 'g':
            case 'G':
                return putNumber(conversion, static_cast<char>(letter), va_arg(arguments, double));
            case 'a':
            case 'A':
                return putNumber(conversion, letter == 'a' ? 'f' : 'F', va_arg(arguments, double));
            case 'c':
            case 'C': {
                const int character = va_arg(arguments, int);
                if (isOther) return putOther(conversion, character);
                const Char own = static_cast<Char>(character);
                return putText(conversion, {&own, 1});
            }
            case 's':
            case 'S':
                return isOther ? putOther(conversion, va_arg(arguments, const Other*))
                               : putText(conversion, viewOf(conversion, va_arg(arguments, const Char*)));
            default:
                break;
        }
    }

    using Other = std::conditional_t<(sizeof(Char) > 1), char, wchar_t>;

    static long long takeSigned(std::size_t size, std::va_list& arguments) {
        if (size == 8) return va_arg(arguments, long long);
        const int value = va_arg(arguments, int);
        return size == 4 ? value : size == 2 ? static_cast<short>(value) : static_cast<signed char>(value);
    }
    static unsigned long long takeUnsigned(std::size_t size, std::va_list& arguments) {
        if (size == 8) return va_arg(arguments, unsigned long long);
        const unsigned value = va_arg(arguments, unsigned);
        return size == 4 ? value : size == 2 ? value & 0xFFFF : value & 0xFF;
    }

    template <typename Value>
    void putNumber(const Conversion& conversion, char letter, Value value) {
        char format[16];
        std::snprintf(format, sizeof format, "%%%.*s*.*%s%c", static_cast<int>(conversion.flagCount),
                      conversion.flag, std::is_integral_v<Value> ? "ll" : "", letter);
        char text[longestWidth + 1];
        const int length = std::snprintf(text, sizeof text, format,
                                         std::clamp(conversion.width, -longestWidth, longestWidth),
                                         std::min(conversion.precision, highestPrecision), value);
        // A log always has a decimal point, also when the user's language has a comma.
        if (!std::is_integral_v<Value>) std::replace(text, text + length, ',', '.');
        for (int i = 0; i < length; ++i) _target.Put(static_cast<Char>(text[i]));
    }

    // With a precision, the text need not end in a zero.
    template <typename Any>
    static std::basic_string_view<Any> viewOf(const Conversion& conversion, const Any* text) {
        if (!text) return {};
        if (conversion.precision < 0) return text;
        const auto longest = static_cast<std::size_t>(conversion.precision);
        return {text, static_cast<std::size_t>(std::find(text, text + longest, Any()) - text)};
    }

    void putText(const Conversion& conversion, std::basic_string_view<Char> text) {
        const auto missing = std::abs(conversion.width) - static_cast<std::ptrdiff_t>(text.size());
        const bool isLeft = conversion.width < 0 || conversion.has('-');
        if (!isLeft) _target.Fill(missing, ' ');
        _target.Put(text);
        if (isLeft) _target.Fill(missing, ' ');
    }

    void putOther(const Conversion& conversion, const Other* text) {
        CQDMBasicString<Char> own;
        QDMAssign(own, viewOf(conversion, text));
        putText(conversion, own.GetView());
    }
    void putOther(const Conversion& conversion, int character) {
        const Other text[] = {static_cast<Other>(character), Other()};
        putOther(conversion, text);
    }

    QDMTextBuffer<Char> _target;
    const Char* _next;
};

template <typename Char>
std::size_t format(Char* room, std::size_t capacity, const Char* format, std::va_list arguments) {
    // Work on a copy: the caller may use its arguments again with a larger buffer. On some platforms va_list
    // is an array, so it can't be passed by reference.
    std::va_list copy;
    va_copy(copy, arguments);
    const auto length = Formatter<Char>(room, capacity, format).run(copy);
    va_end(copy);
    return length;
}

} // namespace

std::size_t QDMFormatV(char* room, std::size_t capacity, const char* text, std::va_list arguments) {
    return format(room, capacity, text, arguments);
}

std::size_t QDMFormatV(wchar_t* room, std::size_t capacity, const wchar_t* text, std::va_list arguments) {
    return format(room, capacity, text, arguments);
}

std::size_t QDMFormatA(char* room, std::size_t capacity, const char* text, ...) {
    std::va_list arguments;
    va_start(arguments, text);
    const auto length = format(room, capacity, text, arguments);
    va_end(arguments);
    return length;
}

std::size_t QDMFormat(wchar_t* room, std::size_t capacity, const wchar_t* text, ...) {
    std::va_list arguments;
    va_start(arguments, text);
    const auto length = format(room, capacity, text, arguments);
    va_end(arguments);
    return length;
}
