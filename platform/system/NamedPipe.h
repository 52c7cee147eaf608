#pragma once

namespace platform {

// Whether the process at the other end of a local socket has read everything that was written to it.
bool isRead(int socket);

} // namespace platform
