#include "system/Computer.h"

#include "common/logging/Logger.h"
#include "objbase.h"
#include "system/WmiHelper.h"
#include "windows.h"

namespace common::util {

std::wstring getSystemUUID() {
    WmiHelper helper(std::make_unique<Logger>("WmiHelper"));
    if (!helper.initialize()) {
        Logger("getSystemUUID").error("Wmi Helper is not valid");
        return {};
    }
    const auto rows = helper.query(L"Win32_ComputerSystemProduct", {L"UUID"});
    return rows.empty() ? std::wstring() : rows.front();
}

bool isWow64() {
    BOOL isWow64 = FALSE;
    return IsWow64Process(GetCurrentProcess(), &isWow64) && isWow64;
}

bool initializeSecurity() {
    const auto result = CoInitializeSecurity(nullptr, -1, nullptr, nullptr, RPC_C_AUTHN_LEVEL_DEFAULT,
                                             RPC_C_IMP_LEVEL_IMPERSONATE, nullptr, EOAC_NONE, nullptr);
    if (!FAILED(result) || result == RPC_E_TOO_LATE) return true;
    Logger("initializeSecurity")
        .warning("Failed to initialize security. Error code: 0x%x", static_cast<unsigned>(result));
    return false;
}

} // namespace common::util
