#pragma once

#include <sys/types.h>

#include <cstdint>

namespace platform {

// What a crashing process tells its handler, which answers with one byte when the report is written.
struct CrashNotice {
    std::int32_t thread;
    std::int32_t signal;
    // What a segmentation fault was about.
    std::uint64_t address;
};

// From now on this process tells its crashes to the handler at the other end of the socket and waits for its
// answer, though never for long. Then it ends by the signal that it crashed with. The socket stays the
// caller's; another one may take its place at any time, under the same number.
void tellCrashesTo(int socket, pid_t handler);

} // namespace platform
