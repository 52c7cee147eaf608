#pragma once

#include <string>

namespace package {

// What the agent's "unattended.json" begins with, from the service's own servers. Throws when it can't be
// had.
std::string fetchSettings(const std::string& url);
// Whether any server is there, whatever it says.
bool isAnswered(const std::string& url);

} // namespace package
