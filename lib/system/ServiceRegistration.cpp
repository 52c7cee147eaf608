#include "system/ServiceRegistration.h"

#include <regex>

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"
#include "system/SessionProcesses.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace common::util {

int runProcessCheckerToRegisterItselfAsService(const IParams& params) {
    Logger logger("runProcessCheckerToRegisterItselfAsService");
    const auto starter = params.getInt(param::starterpid, static_cast<std::int32_t>(GetCurrentProcessId()));

    // Both are this process's own, and not from the parameters: the program gets an administrator's rights.
    const auto program = getModuleDirectory() / "VeyradeskProcessChecker.exe";
    const auto directory = text::toWide(getCurrentDirectory().string());
    const auto arguments = L"-regsvc -HasAsked -starterpid " + std::to_wstring(starter) + L" -WorkFolder " +
                           text::quoted(directory) + L" -ApplicationType " +
                           std::to_wstring(params.getInt(param::ApplicationType, 0));
    logger.debug("Running registrator ProcessChecker with params:%s", text::toUtf8(arguments).c_str());

    ScopedHandle process;
    if (!startElevated(program, arguments, process, directory)) {
        const auto error = GetLastError();
        logger.error("Failed to launch registrator ProcessChecker as admin %d", error);
        return static_cast<int>(error);
    }
    const int exitCode = waitForProcessExitCodeWithTimeout(process.get(), 30000);
    logger.debug("Exit code of registrator ProcessChecker process %d", exitCode);
    return exitCode;
}

void removePackage(const IParams& params) {
    if (!params.hasValue(param::msiinstanceguid)) return;
    Logger logger("common::util::removePackage");
    logger.info("Remove msi entry");
    // The installer also accepts the path of any package, and would install it as administrator.
    static const std::wregex guid(L"\\{[0-9A-Fa-f]{8}(-[0-9A-Fa-f]{4}){3}-[0-9A-Fa-f]{12}\\}");
    const auto package = text::toWide(params.getValue(param::msiinstanceguid));
    if (!std::regex_match(package, guid)) return logger.error("The package's identifier is none");
    wts::StartedProcess installer;
    const auto program = text::toWide(systemProgram("msiexec.exe").string());
    if (!wts::RunProcess(text::commandLine({program, L"/x", package, L"/quiet"}), installer)) {
        logger.info("Remove msi entry failed");
    }
}

} // namespace common::util
