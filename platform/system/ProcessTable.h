#pragma once

#include <filesystem>
#include <optional>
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

// The file that this process runs from, or the one that has taken its place.
std::filesystem::path ownExecutable();

} // namespace platform
