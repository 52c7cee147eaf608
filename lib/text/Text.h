#pragma once

#include <string>
#include <string_view>

// The one pair of conversions between UTF-8 and the wide text of Windows names, and the step to real UTF-16
// for what leaves the process. Malformed input is dropped, never replaced, and nothing here fails.
namespace text {

std::string toUtf8(std::wstring_view wide);
std::wstring toWide(std::string_view utf8);

// No more of a text than that many bytes, and whole characters.
std::string_view beginningOf(std::string_view utf8, std::size_t mostBytes);

std::u16string toUtf16(std::wstring_view wide);
std::wstring fromUtf16(std::u16string_view utf16);

} // namespace text
