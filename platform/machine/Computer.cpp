#include <exception>
#include <thread>

#include "platform/state/Settings.h"
#include "sysinfoapi.h"
#include "text/Text.h"
#include "winbase.h"

BOOL GetComputerNameA(LPSTR name, DWORD* size) {
    try {
        const auto text = text::toUtf8(platform::computerName());
        if (text.size() >= *size) {
            *size = static_cast<DWORD>(text.size() + 1);
            SetLastError(ERROR_BUFFER_OVERFLOW);
            return FALSE;
        }
        name[text.copy(name, text.size())] = '\0';
        *size = static_cast<DWORD>(text.size());
        return TRUE;
    } catch (const std::exception&) {
        SetLastError(ERROR_GEN_FAILURE);
        return FALSE;
    }
}

BOOL GetVersionExW(OSVERSIONINFOEXW* version) {
    version->dwMajorVersion = 10;
    version->dwMinorVersion = 0;
    version->dwBuildNumber = 19045;
    version->wProductType = VER_NT_WORKSTATION;
    return TRUE;
}

BOOL GetProductInfo(DWORD, DWORD, DWORD, DWORD, DWORD* product) {
    *product = PRODUCT_PROFESSIONAL;
    return TRUE;
}

void GetNativeSystemInfo(SYSTEM_INFO* information) {
    information->wProcessorArchitecture = PROCESSOR_ARCHITECTURE_INTEL;
    information->dwNumberOfProcessors = std::thread::hardware_concurrency();
}
