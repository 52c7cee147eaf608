#pragma once

#include <string>
#include <string_view>

namespace common::util {

// Everything but letters, digits and -._~ becomes a percent sign and two upper-case digits.
std::string urlEncode(std::string_view text);

// Whether the text looks like a web address: a host, a dot, an ending of at least two letters or dots, and a
// path of plain characters. The scheme may be missing.
bool isWebAddress(std::string_view url);

// Whether the address begins with http:// or https://, so that Windows opens it in the browser. Any other
// address could open a file or start a program.
bool opensInBrowser(std::string_view url);

} // namespace common::util
