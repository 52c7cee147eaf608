#include "common/SystemError.h"

#include <cstdio>
#include <iterator>

#include "errhandlingapi.h"
#include "text/Text.h"

namespace common {

std::string describeSystemError(DWORD error) {
    wchar_t words[512];
    const DWORD length = FormatMessageW(
        FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS | FORMAT_MESSAGE_MAX_WIDTH_MASK, nullptr,
        error, 0, words, static_cast<DWORD>(std::size(words)), nullptr);
    char number[16];
    std::snprintf(number, sizeof number, error < 0x10000 ? " (%u)" : " (0x%08X)", error);
    return text::toUtf8({words, length}) + number;
}

} // namespace common
