#pragma once

#include <string>
#include <string_view>

namespace common::util {

// Everything but letters, digits and -._~ becomes a percent sign and two upper-case digits.
std::string urlEncode(std::string_view text);

// The address of the service's website as the unattended agent uses it, always with "https://". Empty, with a
// line in the log, when it is no web address.
std::string generalizeWebsiteUrl(std::string url);

} // namespace common::util
