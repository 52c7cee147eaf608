#pragma once

#include <sys/types.h>

#include <cstdint>

namespace platform {

// What a crashing process tells its handler.
struct CrashNotice {
    std::int32_t thread;
    std::int32_t signal;
    // Of the memory that it should not have touched.
    std::uint64_t address;

    // For crashes that are about no address, or about one that the processor does not tell.
    static constexpr std::uint64_t noAddress = ~std::uint64_t();

    // What the handler says, a byte each: once it listens, and when the report is written.
    static constexpr char ready = 0;
    static constexpr char reported = 1;
};

// From now on this process tells its crashes to the handler at the other end of the socket and waits for its
// answer, though never for long. Then it ends by the signal that it crashed with. The socket stays the
// caller's; another one may take its place at any time, under the same number.
void tellCrashesTo(int socket, pid_t handler);

} // namespace platform
