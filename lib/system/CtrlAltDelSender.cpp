#include "system/CtrlAltDelSender.h"

#include "common/RegKey.h"
#include "sas.h"
#include "system/ProcessMutex.h"

namespace common {

void CtrlAltDelSender::send() {
    // One client at a time: the next one would read the changed policy, and restore that.
    ProcessMutex turn("SolvaneCtrlAltDel", ProcessMutex::InUserMode);
    turn.takeTurn(std::chrono::seconds(2));

    constexpr auto name = L"SoftwareSASGeneration";
    constexpr DWORD servicesAreAllowed = 1;
    util::RegKey key;
    DWORD previous = 0, type = REG_NONE, size = sizeof(previous);
    auto status =
        RegOpenKeyExW(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Policies\\System",
                      0, KEY_QUERY_VALUE | KEY_SET_VALUE, key.receive());
    if (status == ERROR_SUCCESS)
        status = RegQueryValueExW(key.get(), name, nullptr, &type, reinterpret_cast<BYTE*>(&previous), &size);
    const bool wasSet = status == ERROR_SUCCESS && type == REG_DWORD;
    const bool wasMissing = status == ERROR_FILE_NOT_FOUND;
    const auto set = [&](DWORD value) {
        if (RegSetValueExW(key.get(), name, 0, REG_DWORD, reinterpret_cast<const BYTE*>(&value),
                           sizeof(value)) != ERROR_SUCCESS)
            _logger.error("Cannot set the CtrlAltDel policy!");
    };
    if (wasMissing) _logger.debug("CtrlAltDel policy is not configured yet!");
    if (wasSet || wasMissing) {
        set(servicesAreAllowed);
    } else {
        _logger.error("Cannot read previous policy setting from registry!");
    }

    _logger.info("Sending CtrlAltDel");
    SendSAS(FALSE);

    if (wasSet) set(previous);
    if (wasMissing) RegDeleteValueW(key.get(), name);
}

} // namespace common
