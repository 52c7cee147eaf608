#include "process-checker/RestartAfterReboot.h"

#include "common/Folders.h"
#include "common/RegKey.h"
#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace solvane::processchecker {
namespace {

constexpr auto runOnce = L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce";

std::wstring entryName(const common::IParams& params) {
    return L"Veyradesk_Reboot_" + text::toWide(params.getValue(param::InstallationId));
}

bool openRunOnce(common::util::RegKey& key, common::Logger& logger) {
    if (RegCreateKeyExW(HKEY_CURRENT_USER, runOnce, 0, nullptr, REG_OPTION_NON_VOLATILE, KEY_WRITE, nullptr,
                        key.receive(), nullptr) == ERROR_SUCCESS) {
        return true;
    }
    logger.warning("Couldn't open RunOnce registry key.");
    return false;
}

} // namespace

bool registerRestartAfterReboot(const common::IParams& params, helper::ApplicationType mainType) {
    common::Logger logger("ProcessCheckerApplication");
    logger.info("Register application to restart after reboot");
    logger.info("Execution File path: %s", common::util::getModuleDirectory().c_str());

    common::util::RegKey key;
    if (!openRunOnce(key, logger)) return false;
    const auto command = text::quoted(text::toWide(common::util::getModulePath().string())) +
                         L" -Rebooted -ApplicationType " + std::to_wstring(static_cast<int>(mainType));
    if (common::util::writeText(key.get(), entryName(params), command) == ERROR_SUCCESS) return true;
    logger.warning("Couldn't add Applet under RunOnce registry key.");
    return false;
}

bool unregisterRestartAfterReboot(const common::IParams& params) {
    common::Logger logger("ProcessCheckerApplication");
    logger.info("Clean application from restart after reboot");
    common::util::RegKey key;
    if (!openRunOnce(key, logger)) return false;
    RegDeleteValueW(key.get(), entryName(params).c_str());
    return true;
}

} // namespace solvane::processchecker
