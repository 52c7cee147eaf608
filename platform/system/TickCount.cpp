#include "platform/system/TickCount.h"

#include <cstdint>
#include <ctime>
#include <fstream>
#include <string>

#include "platform/state/MachineFolder.h"
#include "sysinfoapi.h"

namespace {

// The time since the start of the host. It includes the time in standby.
std::uint64_t hostTime() {
    timespec time{};
    clock_gettime(CLOCK_BOOTTIME, &time);
    return static_cast<std::uint64_t>(time.tv_sec) * 1000 +
           static_cast<std::uint64_t>(time.tv_nsec) / 1'000'000;
}

// A new value after each start of the host.
std::string hostId() {
    std::string id;
    std::ifstream("/proc/sys/kernel/random/boot_id") >> id;
    return id;
}

constexpr char fileName[] = "start";

// In the host's time. Without a restart of the machine since then, it is the start of the host.
std::uint64_t machineStart() {
    std::string host;
    std::uint64_t time = 0;
    std::ifstream(platform::machineFolder() / fileName) >> host >> time;
    return host == hostId() ? time : 0;
}

} // namespace

void platform::noteMachineStart() {
    std::ofstream(machineFolder() / fileName) << hostId() << ' ' << hostTime();
}

std::uint64_t GetTickCount64() {
    // The value is constant, since no program survives a restart.
    static const auto start = machineStart();
    return hostTime() - start;
}
