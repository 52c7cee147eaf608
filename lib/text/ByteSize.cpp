#include "text/ByteSize.h"

#include <array>
#include <cmath>

namespace common::util {

std::string formatByteSize(std::uint64_t bytes) {
    static constexpr std::array units{" B", " KB", " MB", " GB", " TB", " PB"};
    std::size_t unit = 0;
    auto value = static_cast<long double>(bytes);
    // Only the whole part decides: 1024.9 KB are not yet megabytes.
    for (; std::floor(value) > 1024 && unit + 1 < units.size(); ++unit) value /= 1024;

    const auto thousandths = std::llround(value * 1000);
    auto text = std::to_string(thousandths / 1000);
    if (const auto fraction = thousandths % 1000; fraction != 0) {
        text.append(std::to_string(1000 + fraction)).replace(text.size() - 4, 1, ".");
        text.erase(text.find_last_not_of('0') + 1);
    }
    return text + units[unit];
}

} // namespace common::util
