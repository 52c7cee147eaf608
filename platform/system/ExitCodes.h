#pragma once

#include <filesystem>
#include <optional>

#include "platform/system/ProcessStatus.h"

// How the processes of the machine ended, for those who are not their parents.
//
// Linux tells only the parent, and of an exit code only the lowest byte. So the machine keeps one small file
// of fixed places, chosen by the process id, where three write: who starts a program notes what he is told at
// its end, who terminates one first notes the code that he wants, and a program of the client notes its own
// code when it exits. A place is taken over by a later process, so there is nothing to clean up.
namespace platform {

class ExitCodes {
public:
    // The file of this machine.
    ExitCodes();
    explicit ExitCodes(std::filesystem::path file);

    // The code that the process is about to end with.
    void announce(const ProcessKey& process, DWORD code) const;
    // That the process belongs to this machine, which is hard to see once it is ending.
    void expect(const ProcessKey& process) const;
    // What the host said of its end, in the form of waitpid.
    void observe(const ProcessKey& process, int status) const;

    // Nothing while it runs, and when nobody was there to note its end.
    std::optional<DWORD> find(const ProcessKey& process) const;
    // The last process with this id that something was noted of.
    std::optional<ProcessKey> findLast(DWORD id) const;

private:
    std::filesystem::path _file;
};

} // namespace platform
