#pragma once

// Texts for error codes.
// Simulated: only these messages exist, and only in English.

#include <cstdarg>

#include "windef.h"

constexpr DWORD FORMAT_MESSAGE_MAX_WIDTH_MASK = 0x000000FF;
constexpr DWORD FORMAT_MESSAGE_IGNORE_INSERTS = 0x00000200;
constexpr DWORD FORMAT_MESSAGE_FROM_SYSTEM = 0x00001000;

// Writes a sentence without a line break and returns its length. Returns 0 when there is no text for the
// error, or not enough room.
DWORD FormatMessageW(DWORD flags, const void* source, DWORD message, DWORD language, LPWSTR buffer,
                     DWORD size, std::va_list* arguments);
