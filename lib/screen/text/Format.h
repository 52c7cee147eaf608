#pragma once

#include <cstdarg>
#include <cstddef>

// The library's own printf. It never fails, a null text prints nothing, and a comma in the user's numbers
// does not change what it writes. Beyond the usual conversions there are:
//   %S   a text of the other width; so is %ls in the narrow form, and %hs in the wide one
//   %p   eight upper-case digits at least
// Both return what QDMTextBuffer::Finish says.
std::size_t QDMFormatV(char* room, std::size_t capacity, const char* format, std::va_list arguments);
std::size_t QDMFormatV(wchar_t* room, std::size_t capacity, const wchar_t* format, std::va_list arguments);
std::size_t QDMFormatA(char* room, std::size_t capacity, const char* format, ...)
    __attribute__((format(printf, 3, 4)));
std::size_t QDMFormat(wchar_t* room, std::size_t capacity, const wchar_t* format, ...);
