#include "text/Base64.h"

#include <boost/archive/iterators/dataflow_exception.hpp>

#include <algorithm>
#include <array>

#include "text/Text.h"

namespace {

constexpr std::string_view symbols = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::uint8_t invalid = 0xFF;

constexpr std::array<std::uint8_t, 256> makeValues() {
    std::array<std::uint8_t, 256> values{};
    for (auto& value : values) value = invalid;
    for (std::size_t i = 0; i < symbols.size(); ++i) {
        values[static_cast<unsigned char>(symbols[i])] = static_cast<std::uint8_t>(i);
    }
    // Where padding stands amid the text, it counts as zero bits.
    values['='] = 0;
    return values;
}

constexpr auto values = makeValues();

std::string_view withoutPadding(std::string_view text) {
    for (int i = 0; i < 2 && !text.empty() && text.back() == '='; ++i) text.remove_suffix(1);
    return text;
}

[[noreturn]] void fail() {
    using boost::archive::iterators::dataflow_exception;
    throw dataflow_exception(dataflow_exception::invalid_base64_character);
}

// Writes the whole bytes that the text holds, size() * 6 / 8 of them, and leaves out the bits that remain.
void decode(std::string_view text, std::uint8_t* out) {
    std::uint32_t bits = 0;
    int count = 0;
    for (const char symbol : text) {
        const auto value = values[static_cast<unsigned char>(symbol)];
        if (value == invalid) fail();
        bits = bits << 6 | value;
        count += 6;
        if (count >= 8) {
            count -= 8;
            *out++ = static_cast<std::uint8_t>(bits >> count);
        }
    }
}

} // namespace

namespace common::util {

std::string base64Encode(const void* bytes, std::size_t length) {
    const auto* const input = static_cast<const std::uint8_t*>(bytes);
    std::string text;
    text.reserve((length + 2) / 3 * 4);
    for (std::size_t i = 0; i < length; i += 3) {
        const auto count = std::min<std::size_t>(3, length - i);
        std::uint32_t group = input[i] << 16;
        if (count > 1) group |= input[i + 1] << 8;
        if (count > 2) group |= input[i + 2];
        for (std::size_t symbol = 0; symbol < 4; ++symbol) {
            text += symbol <= count ? symbols[group >> (18 - 6 * symbol) & 0x3F] : '=';
        }
    }
    return text;
}

std::vector<std::uint8_t> base64DecodeToBytes(std::string_view text) {
    text = withoutPadding(text);
    std::vector<std::uint8_t> bytes(text.size() * 6 / 8);
    decode(text, bytes.data());
    return bytes;
}

std::string base64Encode(const std::wstring& text) {
    const auto units = text::toUtf16(text);
    return base64Encode(units.data(), units.size() * sizeof(char16_t));
}

std::wstring base64DecodeToWString(std::string_view text) {
    const auto bytes = base64DecodeToBytes(text);
    std::u16string units(bytes.size() / 2, u'\0');
    for (std::size_t i = 0; i < units.size(); ++i) {
        units[i] = static_cast<char16_t>(bytes[2 * i] | bytes[2 * i + 1] << 8);
    }
    return text::fromUtf16(units);
}

std::string toHex(const void* bytes, std::size_t length) {
    static constexpr std::string_view digits = "0123456789abcdef";
    const auto* const input = static_cast<const std::uint8_t*>(bytes);
    std::string text;
    text.reserve(2 * length);
    for (std::size_t i = 0; i < length; ++i) {
        text += digits[input[i] >> 4];
        text += digits[input[i] & 0x0F];
    }
    return text;
}

} // namespace common::util

namespace conversion {

std::string Base64Encode(const void* bytes, std::size_t length) {
    return common::util::base64Encode(bytes, length);
}

core::NonInitializingBuffer<unsigned char> Base64Decode(std::string_view text) {
    core::NonInitializingBuffer<unsigned char> bytes;
    const auto padding = text.size() - withoutPadding(text).size();
    if (padding == text.size()) return bytes;
    if (text.size() % 4 == 1) fail();
    bytes.resize(text.size() * 6 / 8);
    decode(text, bytes.data());
    bytes.resize(bytes.size() - padding);
    return bytes;
}

} // namespace conversion
