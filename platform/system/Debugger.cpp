/*
 * Tells whether a process is being debugged by reading the TracerPid field of its status file in
 * /proc, where 0 means that nobody traces it.
 */
#include <fstream>
#include <string>

#include "debugapi.h"
#include "platform/system/Errors.h"
#include "processthreadsapi.h"
#include "winerror.h"

BOOL CheckRemoteDebuggerPresent(HANDLE process, BOOL* isPresent) {
    const auto id = GetProcessId(process);
    std::ifstream status("/proc/" + std::to_string(id) + "/status");
    for (std::string field; status >> field;) {
        if (field != "TracerPid:") continue;
        DWORD tracer = 0;
        status >> tracer;
        *isPresent = tracer != 0;
        return TRUE;
    }
    // Reached when the file can't be opened, for example because the process has gone.
    return platform::succeeded(ERROR_INVALID_HANDLE);
}
