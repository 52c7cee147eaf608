#pragma once

#include <cstdint>
#include <optional>

#include "windef.h"

// Real, on /proc.
namespace platform {

// One process of the host for good: ids are used again, but not with the same start.
struct ProcessKey {
    DWORD id;
    std::uint64_t startTime;
};

struct ProcessStatus {
    ProcessKey key;
    // It has taken up a new program, whose environment is not in place yet.
    bool isStarting;
    bool hasEnded;
    // In the form of waitpid.
    int exitStatus;
};

// Nothing when there is no such process, not even an ended one that its parent has not asked about.
std::optional<ProcessStatus> readProcessStatus(DWORD id);

} // namespace platform
