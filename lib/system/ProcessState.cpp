#include "system/ProcessState.h"

#include "common/ScopedHandle.h"
#include "debugapi.h"
#include "system/SessionProcesses.h"

namespace common::util {

ProcessState isProcessRunning(DWORD processId) {
    if (processId == wts::noProcess) return ProcessState::NotFound;
    const ScopedHandle process(OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, processId));
    if (!process.isValid()) return ProcessState::NotFound;
    DWORD exitCode = 0;
    if (!GetExitCodeProcess(process.get(), &exitCode)) return ProcessState::ExitedWithError;
    if (exitCode == STILL_ACTIVE) return ProcessState::Running;
    return exitCode == 0 ? ProcessState::ExitedNormally : ProcessState::ExitedWithError;
}

bool isDebugged(DWORD processId) {
    const ScopedHandle process(OpenProcess(PROCESS_QUERY_INFORMATION, FALSE, processId));
    BOOL isPresent = FALSE;
    return process.isValid() && CheckRemoteDebuggerPresent(process.get(), &isPresent) && isPresent;
}

} // namespace common::util
