#include "screen/display/Utility.h"

#include "common/RegKey.h"
#include "dwmapi.h"
#include "screen/runtime/Log.h"

bool CQDMUtility::IsDwmCompositionEnabled() {
    BOOL isEnabled = FALSE;
    const auto result = DwmIsCompositionEnabled(&isEnabled);
    if (FAILED(result)) {
        QDMLog(QDMLogLevel::Error, "ScrSrv", "CQDMUtility",
               "Unable to query whether the DWM is enabled or not. Error code: %x",
               static_cast<unsigned>(result));
        return false;
    }
    return isEnabled;
}

HDC CQDMUtility::CreateDisplayDC(LPCWSTR driver, LPCWSTR device) {
    const HDC context = CreateDCW(driver, device, nullptr, nullptr);
    return context ? context : CreateDCW(L"DISPLAY", L"", nullptr, nullptr);
}

DWORD CQDMUtility::GetAppliedDpi() {
    DWORD dpi = 0, size = sizeof dpi;
    common::util::RegKey key;
    if (RegOpenKeyExW(HKEY_CURRENT_USER, L"Control Panel\\Desktop\\WindowMetrics", 0, KEY_READ,
                      key.receive()) == ERROR_SUCCESS) {
        RegQueryValueExW(key.get(), L"AppliedDPI", nullptr, nullptr, reinterpret_cast<BYTE*>(&dpi), &size);
    }
    return dpi;
}

std::uint64_t CQDMUtility::GetRectArea(const CQDMRect& rect) {
    if (rect.IsEmpty()) return 0;
    return static_cast<std::uint64_t>(rect.Width()) * static_cast<std::uint64_t>(rect.Height());
}
