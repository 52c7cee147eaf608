#include "system/CtrlAltDelSender.h"

#include "sas.h"
#include "system/ProcessMutex.h"
#include "system/RegistryHandler.h"

namespace common {
namespace {

constexpr auto key = L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Policies\\System";
constexpr auto name = L"SoftwareSASGeneration";
constexpr DWORD servicesAreAllowed = 1;

} // namespace

void CtrlAltDelSender::send() {
    // One client at a time: the next one would read the changed policy, and restore that.
    ProcessMutex turn("SolvaneCtrlAltDel", 0);
    turn.takeTurn(std::chrono::seconds(2));
    DWORD previous = 0;
    const auto status = RegistryHandler::getValue(key, name, previous);
    const bool isKnown = status == ERROR_SUCCESS || status == ERROR_FILE_NOT_FOUND;
    if (!isKnown) {
        _logger.error("Cannot read previous policy setting from registry!");
    } else {
        if (status == ERROR_FILE_NOT_FOUND) _logger.debug("CtrlAltDel policy is not configured yet!");
        RegistryHandler::setValue(servicesAreAllowed, key, name);
    }

    _logger.info("Sending CtrlAltDel");
    SendSAS(FALSE);

    if (status == ERROR_SUCCESS) RegistryHandler::setValue(previous, key, name);
    if (status == ERROR_FILE_NOT_FOUND) RegistryHandler::deleteValue(key, name);
}

} // namespace common
