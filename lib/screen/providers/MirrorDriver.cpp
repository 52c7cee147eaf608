#include "screen/providers/MirrorDriver.h"

#include <string_view>

#include "screen/runtime/Log.h"
#include "wingdi.h"

namespace {

void logError(const char* text) {
    QDMLog(QDMLogLevel::Error, "ScrSrv", "MirrorDriverLink", "%s", text);
}

} // namespace

std::unique_ptr<IQDMMirrorDriverAgent> QDMFindMirrorDriver() {
    DISPLAY_DEVICEW device{};
    device.cb = sizeof device;
    for (DWORD i = 0; EnumDisplayDevicesW(nullptr, i, &device, 0); ++i) {
        if (std::wstring_view(device.DeviceString) != L"Ostrel Mirror Driver") continue;
        // There is no such driver for this system.
        logError("Mirror driver is not compatible with the system");
        return nullptr;
    }
    logError("Mirror driver not found!");
    logError("Mirror driver display device is unavailable");
    return nullptr;
}
