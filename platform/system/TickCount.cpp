#include <ctime>

#include "sysinfoapi.h"

std::uint64_t GetTickCount64() {
    // Also counts while the computer sleeps.
    timespec time{};
    clock_gettime(CLOCK_BOOTTIME, &time);
    return static_cast<std::uint64_t>(time.tv_sec) * 1000 +
           static_cast<std::uint64_t>(time.tv_nsec) / 1'000'000;
}
