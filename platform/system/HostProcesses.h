#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "windef.h"

// Real, on /proc.
namespace platform {

// A process of the host, of whatever machine and user. It is for being told about: nothing that opens or ends
// processes may take its id from here.
struct HostProcessCounters {
    DWORD id;
    std::uint64_t startTime;
    // At most 15 characters, which need not be a text.
    std::string name;
    // In ticks.
    std::uint64_t processorTime;
    std::uint64_t workingSet;
    std::uint64_t addressSpace;
};

// The kernel's threads are one process, "System". What ends meanwhile is left out.
std::vector<HostProcessCounters> hostProcesses();

} // namespace platform
