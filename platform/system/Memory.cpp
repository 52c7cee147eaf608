#include <unistd.h>

#include <fstream>
#include <limits>
#include <string>

#include "sysinfoapi.h"

BOOL GlobalMemoryStatusEx(MEMORYSTATUSEX* status) {
    std::ifstream file("/proc/meminfo");
    std::string name;
    for (std::uint64_t kilobytes; file >> name >> kilobytes;) {
        if (name == "MemTotal:") status->ullTotalPhys = kilobytes * 1024;
        if (name == "MemAvailable:") status->ullAvailPhys = kilobytes * 1024;
        file.ignore(std::numeric_limits<std::streamsize>::max(), '\n');
    }
    // A process can use half of the 48-bit address space. The other half belongs to the kernel.
    constexpr std::uint64_t addressSpace = std::uint64_t{1} << 47;
    std::uint64_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    status->ullTotalVirtual = addressSpace;
    status->ullAvailVirtual = addressSpace - pages * static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
    return TRUE;
}
