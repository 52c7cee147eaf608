#include "system/RestartAfterReboot.h"

#include "common/Folders.h"
#include "common/RegKey.h"
#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "system/ProgramStart.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace common::util {
namespace {

bool openRunOnce(RegKey& key, Logger& logger) {
    constexpr auto runOnce = L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce";
    if (RegCreateKeyExW(HKEY_CURRENT_USER, runOnce, 0, nullptr, REG_OPTION_NON_VOLATILE, KEY_READ | KEY_WRITE,
                        nullptr, key.receive(), nullptr) == ERROR_SUCCESS) {
        return true;
    }
    logger.warning("Couldn't open RunOnce registry key.");
    return false;
}

} // namespace

bool registerRestartAfterReboot(const IParams& params, helper::ApplicationType mainType) {
    Logger logger("RestartAfterReboot");
    logger.info("Register application to restart after reboot");
    logger.info("Execution File path: %s", getModuleDirectory().c_str());

    RegKey key;
    if (!openRunOnce(key, logger)) return false;
    const auto name = L"Veyradesk_Reboot_" + text::toWide(params.getValue(param::InstallationId));
    const auto command = text::quoted(text::toWide(getModulePath().string())) +
                         L" -Rebooted -ApplicationType " + std::to_wstring(static_cast<int>(mainType));
    if (writeText(key.get(), name, command) == ERROR_SUCCESS) return true;
    logger.warning("Couldn't add Applet under RunOnce registry key.");
    return false;
}

void unregisterRestartAfterReboot() {
    Logger logger("RestartAfterReboot");
    logger.info("Clean application from restart after reboot");
    RegKey key;
    if (!openRunOnce(key, logger)) return;
    for (const auto& value : valuesOf(key.get())) {
        const auto command = readText(key.get(), value.name);
        if (command && programOf(*command).parent_path() == getModuleDirectory())
            RegDeleteValueW(key.get(), value.name.c_str());
    }
}

} // namespace common::util
