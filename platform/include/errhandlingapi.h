#pragma once

// The system's words for its errors.
// Simulated: there are only these messages, and only in English.

#include <cstdarg>

#include "windef.h"

constexpr DWORD FORMAT_MESSAGE_MAX_WIDTH_MASK = 0x000000FF;
constexpr DWORD FORMAT_MESSAGE_IGNORE_INSERTS = 0x00000200;
constexpr DWORD FORMAT_MESSAGE_FROM_SYSTEM = 0x00001000;

// A sentence without a line break. Gives its length; 0 when there are no words for the error, or no room.
DWORD FormatMessageW(DWORD flags, const void* source, DWORD message, DWORD language, LPWSTR buffer,
                     DWORD size, std::va_list* arguments);
