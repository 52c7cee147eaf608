#pragma once

#include <cstdint>
#include <optional>

#include "windef.h"

// Real, on /proc.
namespace platform {

// Identifies a process of the host for ever: a later process with the same id has another start time.
struct ProcessKey {
    DWORD id;
    std::uint64_t startTime;

    // Both values in one number, for the machine's tables. The host's ids have at most 22 bits.
    std::int64_t number() const { return static_cast<std::int64_t>(startTime << 22 | id); }
    static ProcessKey fromNumber(std::int64_t number) {
        return {static_cast<DWORD>(number & 0x3FFFFF), static_cast<std::uint64_t>(number) >> 22};
    }
};

struct ProcessStatus {
    ProcessKey key;
    // The process has just started a new program, whose environment is not ready yet.
    bool isStarting;
    // The process was forked and has not started a program of its own. It looks like the program of its
    // parent.
    bool isCopy;
    bool isFrozen;
    bool hasEnded;
    // In the form of waitpid.
    int exitStatus;
};

// Returns nothing when there is no such process. An ended process exists until its parent has read its
// status.
std::optional<ProcessStatus> readProcessStatus(DWORD id);

// Returns whether this process still runs.
bool isRunning(const ProcessKey& process);
ProcessKey currentProcess();

} // namespace platform
