#pragma once

#include <string>
#include <string_view>

namespace platform {

// The file of a local socket on this machine. The path is always short enough for a socket.
std::string pipePath(std::string_view name);

} // namespace platform
