#include "platform/system/Errors.h"
#include "winerror.h"
#include "winver.h"

DWORD GetFileVersionInfoSizeW(LPCWSTR, DWORD*) {
    platform::succeeded(ERROR_RESOURCE_NAME_NOT_FOUND);
    return 0;
}

BOOL GetFileVersionInfoW(LPCWSTR, DWORD, DWORD, void*) {
    return platform::succeeded(ERROR_RESOURCE_NAME_NOT_FOUND);
}

BOOL VerQueryValueW(const void*, LPCWSTR, void**, UINT*) {
    return platform::succeeded(ERROR_RESOURCE_NAME_NOT_FOUND);
}
