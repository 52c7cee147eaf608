#include "process-checker/StarterProcess.h"

#include "common/ScopedHandle.h"
#include "system/SessionProcesses.h"
#include "system/SignCertificate.h"

namespace solvane::processchecker {

void waitForStarterProcess(DWORD processId, common::ILogger& logger) {
    constexpr DWORD longestWait = 50'000;
    if (processId == 0) return;
    const common::ScopedHandle process(OpenProcess(PROCESS_ALL_ACCESS, FALSE, processId));
    if (!process.isValid()) return;
    // The launcher may have ended, and a program of the user's may have its number.
    if (!common::util::hasOwnSigner(common::wts::GetProcessImagePath(processId))) return;
    logger.debug("Start waiting for starter process finished");
    if (WaitForSingleObject(process.get(), longestWait) == WAIT_TIMEOUT) {
        TerminateProcess(process.get(), 0);
        logger.debug("Starter process terminated");
    }
    logger.debug("Finish waiting for starter process");
}

} // namespace solvane::processchecker
