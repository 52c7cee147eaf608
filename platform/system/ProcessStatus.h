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

    // Both in one, as the machine's tables hold it. The host's ids have no more than 22 bits.
    std::int64_t number() const { return static_cast<std::int64_t>(startTime << 22 | id); }
    static ProcessKey fromNumber(std::int64_t number) {
        return {static_cast<DWORD>(number & 0x3FFFFF), static_cast<std::uint64_t>(number) >> 22};
    }
};

struct ProcessStatus {
    ProcessKey key;
    // It has taken up a new program, whose environment is not in place yet.
    bool isStarting;
    // It has not taken up a program of its own since it came from its parent, and seems to run that one's.
    bool isCopy;
    bool isFrozen;
    bool hasEnded;
    // In the form of waitpid.
    int exitStatus;
};

// Nothing when there is no such process, not even an ended one that its parent has not asked about.
std::optional<ProcessStatus> readProcessStatus(DWORD id);

// Whether this very process has not ended yet.
bool isRunning(const ProcessKey& process);
ProcessKey currentProcess();

} // namespace platform
