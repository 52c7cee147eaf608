#pragma once

#include <string>
#include <string_view>

// Converts between UTF-8 and the wide text of Windows names, and to UTF-16 for data that leaves the process.
// Malformed characters are left out. Nothing here fails.
namespace text {

std::string toUtf8(std::wstring_view wide);
std::wstring toWide(std::string_view utf8);

// The longest beginning of the text that has whole characters and at most so many bytes.
std::string_view beginningOf(std::string_view utf8, std::size_t mostBytes);

std::u16string toUtf16(std::wstring_view wide);
std::wstring fromUtf16(std::u16string_view utf16);

} // namespace text
