#pragma once

#include <string>

namespace common::util {

// The address of the service's website as the unattended agent uses it, always with "https://". Empty, with a
// line in the log, when it is no web address.
std::string generalizeWebsiteUrl(std::string url);

} // namespace common::util
