#pragma once

#include <string>
#include <string_view>

namespace common::util {

// Everything but letters, digits and -._~ becomes a percent sign and two upper-case digits.
std::string urlEncode(std::string_view text);

// A scheme or none, a host, a dot, an ending of at least two letters or dots, and a path of plain characters.
bool isWebAddress(std::string_view url);

// Whether the system gives it to the browser, by its http:// or https://. Anything else could open a file or
// start a program.
bool opensInBrowser(std::string_view url);

} // namespace common::util
