#pragma once

#include <string>

namespace common::util {

// The address of the maker's website, as the agent uses it: always with "https://". Empty when the text is no
// web address, which is logged.
std::string generalizeWebsiteUrl(std::string url);

} // namespace common::util
