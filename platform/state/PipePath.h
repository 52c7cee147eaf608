#pragma once

#include <string>
#include <string_view>

namespace platform {

// The file that stands for a local socket's name on this machine. It always fits a socket's address.
std::string pipePath(std::string_view name);

} // namespace platform
