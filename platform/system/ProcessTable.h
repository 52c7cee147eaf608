#pragma once

#include <filesystem>
#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/system/Identity.h"

// Real, on /proc.
namespace platform {

// A running program of this machine.
struct RunningProcess {
    DWORD id;
    std::filesystem::path executable;
    Identity identity;
};

// A process belongs to the machine that it was started with, see MachineFolder.h. Of those without a
// MACHINE_DIR, only the client's own programs count. What has ended and waits for its parent is not running.
std::vector<RunningProcess> runningProcesses();
std::optional<RunningProcess> findProcess(DWORD id);

// The running processes, for who looks several times a second. Asking the host about each of its processes is
// what costs time. Those that are none of this machine are asked about ever more rarely: a process takes up
// another program soon after its start or hardly ever.
class ProcessWatch {
public:
    std::vector<RunningProcess> look();

private:
    // How many looks ago they were first seen.
    std::unordered_map<DWORD, unsigned> _strangers;
};

// The file that this process runs from, or the one that has taken its place.
std::filesystem::path ownExecutable();
// The same of any process of the host. Empty for the kernel's, and for those of other users.
std::filesystem::path hostExecutable(DWORD id);

} // namespace platform
