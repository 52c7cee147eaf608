#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "windef.h"

// Real, on /proc.
namespace platform {

// A process of the host, of any machine and user. Only for displaying it: never open or end a process with an
// id from here.
struct HostProcessCounters {
    DWORD id;
    std::uint64_t startTime;
    // At most 15 bytes, which may be no valid text.
    std::string name;
    // In ticks.
    std::uint64_t processorTime;
    std::uint64_t workingSet;
    std::uint64_t addressSpace;
};

// Lists all processes. The threads of the kernel appear as one process, "System".
std::vector<HostProcessCounters> hostProcesses();

} // namespace platform
