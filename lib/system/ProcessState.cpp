#include "system/ProcessState.h"

#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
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

int waitForProcessExitCodeWithTimeout(HANDLE process, DWORD timeoutMs) {
    Logger logger("common::util::waitForProcessExitCodeWithTimeout");
    DWORD exitCode = 0;
    if (!process || process == INVALID_HANDLE_VALUE) {
        logger.error("Process handle is not valid");
    } else if (WaitForSingleObject(process, timeoutMs) != WAIT_OBJECT_0) {
        logger.error("Waiting for process failed. %d", GetLastError());
    } else if (!GetExitCodeProcess(process, &exitCode)) {
        logger.error("Unknown exit code %d", GetLastError());
    } else {
        return static_cast<int>(exitCode);
    }
    return -1;
}

} // namespace common::util
