#include "platform/state/FileName.h"

#include <cctype>

namespace platform {

std::string toFileName(std::string_view name) {
    std::string file;
    for (const char c : name) {
        if (std::isalnum(static_cast<unsigned char>(c)) || c == '-' || c == '_' || c == '.') {
            file += c;
        } else {
            constexpr char digits[] = "0123456789ABCDEF";
            file += {'%', digits[static_cast<unsigned char>(c) >> 4], digits[c & 0xF]};
        }
    }
    return file;
}

} // namespace platform
