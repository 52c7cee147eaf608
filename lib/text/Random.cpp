#include "text/Random.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <random>
#include <string_view>

#include "text/Base64.h"

namespace common::util {

std::string generateRandomString(std::size_t count) {
    static constexpr std::string_view symbols =
        "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    std::random_device source;
    // The distribution leaves out the values that would make some symbols more likely.
    std::uniform_int_distribution<std::size_t> index(0, symbols.size() - 1);
    std::string text(count, '\0');
    std::generate(text.begin(), text.end(), [&] { return symbols[index(source)]; });
    return text;
}

std::string generateUuid() {
    std::array<std::uint8_t, 16> bytes{};
    conversion::GenerateRandomBytes(bytes.data(), bytes.size());
    bytes[6] = (bytes[6] & 0x0F) | 0x40;
    bytes[8] = (bytes[8] & 0x3F) | 0x80;
    auto text = toHex(bytes.data(), bytes.size());
    for (const std::size_t position : {8, 13, 18, 23}) text.insert(position, 1, '-');
    return text;
}

std::int32_t randomInt(std::int32_t minimum, std::int32_t maximum) {
    std::random_device source;
    return std::uniform_int_distribution<std::int32_t>(minimum, maximum)(source);
}

} // namespace common::util

namespace conversion {

void GenerateRandomBytes(void* buffer, std::size_t length) {
    std::random_device source;
    auto* out = static_cast<std::uint8_t*>(buffer);
    while (length > 0) {
        const std::random_device::result_type word = source();
        const auto count = std::min(length, sizeof(word));
        std::memcpy(out, &word, count);
        out += count;
        length -= count;
    }
}

} // namespace conversion
