#include "agent-ui/Uninstaller.h"

#include <thread>

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"

namespace solvane::unattended {
namespace {

void uninstall(const std::wstring& arguments) {
    common::Logger logger("Uninstaller");
    const auto program = common::util::getModuleDirectory() / "VeyradeskUnattendedRemover.exe";
    common::ScopedHandle remover;
    if (!common::util::startElevated(program, arguments, remover)) {
        return logger.error("Cannot execute uninstaller, errorcode:, %u", GetLastError());
    }
    if (!remover.isValid()) return logger.error("Can't find uninstaller process, uninstall failed");
    if (common::util::waitForProcessExitCodeWithTimeout(remover.get(), INFINITE) == 0) {
        logger.info("Uninstaller executed successfully");
    } else {
        logger.error("Uninstall failed");
    }
}

} // namespace

void Uninstaller::start(helper::ApplicationType agent) {
    if (_isUnderWay->exchange(true)) return;
    // The settings beside the remover do not always tell which of the two agents they are for.
    const auto arguments = L"-ApplicationType " + std::to_wstring(static_cast<int>(agent));
    std::thread([isUnderWay = _isUnderWay, arguments] {
        uninstall(arguments);
        *isUnderWay = false;
    }).detach();
}

} // namespace solvane::unattended
