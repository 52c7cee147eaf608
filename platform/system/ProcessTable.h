#pragma once

#include <filesystem>
#include <optional>
#include <vector>

#include "Identity.h"

// Real, on /proc.
namespace platform {

// A running program of this machine.
struct RunningProcess {
    DWORD id;
    std::filesystem::path executable;
    Identity identity;
};

// A process belongs to the machine whose MACHINE_DIR it was started with. Without one, only the client's own
// programs belong to the default machine. What has ended and waits for its parent is not running.
std::vector<RunningProcess> runningProcesses();
std::optional<RunningProcess> findProcess(DWORD id);

} // namespace platform
