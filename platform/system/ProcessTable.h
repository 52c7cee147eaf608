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

// A process belongs to the machine with which it was started, see MachineFolder.h. Without a MACHINE_DIR,
// only the client's programs count. Ended processes are not included.
std::vector<RunningProcess> runningProcesses();
std::optional<RunningProcess> findProcess(DWORD id);

// Lists the running processes for callers that ask several times a second. Asking the host about each process
// takes time. So processes of other machines are checked less and less often: a process usually starts
// another program soon after its own start, or never.
class ProcessWatch {
public:
    std::vector<RunningProcess> look();

private:
    // The number of calls since each one was first seen.
    std::unordered_map<DWORD, unsigned> _strangers;
};

// The file of the running program, or the one that has replaced it.
std::filesystem::path ownExecutable();
// The same for any process of the host. Empty for the kernel's threads and for processes of other users.
std::filesystem::path hostExecutable(DWORD id);

} // namespace platform
