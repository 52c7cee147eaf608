#pragma once

#include <filesystem>
#include <optional>

#include "platform/system/ProcessStatus.h"

// The exit codes of the machine's processes, for processes other than their parents.
//
// Linux tells only the parent, and only the lowest byte of a code. So the machine has a small file with a
// fixed place for each process id. Three processes write there: the parent when the process has ended, a
// process that terminates another one, and each program of the client before it exits. Later processes use
// the same places again, so no clean-up is needed.
namespace platform {

class ExitCodes {
public:
    // Opens the file of this machine.
    ExitCodes();
    explicit ExitCodes(std::filesystem::path file);

    // Stores the code with which the process is about to end.
    void announce(const ProcessKey& process, DWORD code) const;
    // Stores that the process belongs to this machine. This is hard to find out while it ends.
    void expect(const ProcessKey& process) const;
    // Stores the host's status of the ended process, in the form of waitpid.
    void observe(const ProcessKey& process, int status) const;

    // Returns nothing while the process runs, or when its end was not stored.
    std::optional<DWORD> find(const ProcessKey& process) const;
    // The last process with this id that has an entry.
    std::optional<ProcessKey> findLast(DWORD id) const;

private:
    std::filesystem::path _file;
};

} // namespace platform
