#pragma once

#include <sys/types.h>

#include <cstdint>

namespace platform {

// What a crashing process sends to its handler.
struct CrashNotice {
    std::int32_t thread;
    std::int32_t signal;
    // The address of the invalid memory access.
    std::uint64_t address;

    // The value for crashes without an address.
    static constexpr std::uint64_t noAddress = ~std::uint64_t();

    // The handler's answers, one byte each: it is ready, and the report is written.
    static constexpr char ready = 0;
    static constexpr char reported = 1;
};

// From now on, a crash of this process is reported to the handler at the other end of the socket. The process
// waits a limited time for the answer, then ends by the signal of the crash. The caller keeps the socket, and
// can replace it at any time under the same number.
void tellCrashesTo(int socket, pid_t handler);

} // namespace platform
