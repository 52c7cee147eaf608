#include "screen/providers/MirrorDriver.h"

#include <string_view>

#include "wingdi.h"

bool CQDMMirrorDriverLink::FindDevice() const {
    DISPLAY_DEVICEW device{};
    device.cb = sizeof device;
    for (DWORD i = 0; EnumDisplayDevicesW(nullptr, i, &device, 0); ++i) {
        if (std::wstring_view(device.DeviceString) == L"Ostrel Mirror Driver") return true;
    }
    Log(QDMLogLevel::Error, "Mirror driver not found!");
    Log(QDMLogLevel::Error, "Mirror driver display device is unavailable");
    return false;
}
