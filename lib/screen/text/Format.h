#pragma once

#include <cstdarg>
#include <cstddef>

// The library's printf. It never fails. A null text prints nothing, and numbers always have a decimal point.
// Extra conversions:
//   %S   a text of the other width, like %ls in the narrow form and %hs in the wide one
//   %p   at least eight upper-case digits
// The result is that of QDMTextBuffer::Finish.
std::size_t QDMFormatV(char* room, std::size_t capacity, const char* format, std::va_list arguments);
std::size_t QDMFormatV(wchar_t* room, std::size_t capacity, const wchar_t* format, std::va_list arguments);
std::size_t QDMFormatA(char* room, std::size_t capacity, const char* format, ...)
    __attribute__((format(printf, 3, 4)));
std::size_t QDMFormat(wchar_t* room, std::size_t capacity, const wchar_t* format, ...);
