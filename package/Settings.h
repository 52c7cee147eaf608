#pragma once

#include <string>

namespace package {

// Downloads the agent's first "unattended.json" from the servers. Throws if that fails.
std::string fetchSettings(const std::string& url);
// Whether a server answers at this address.
bool isAnswered(const std::string& url);

} // namespace package
