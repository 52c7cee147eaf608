#include <atomic>
#include <cstring>

#include "objbase.h"
#include "platform/system/Wmi.h"
#include "wbemcli.h"

HRESULT CoInitialize(void*) {
    return S_OK;
}
void CoUninitialize() {}

HRESULT CoCreateInstance(const GUID& classId, IUnknown*, DWORD, const GUID&, void** object) {
    if (std::memcmp(&classId, &CLSID_WbemLocator, sizeof(classId)) != 0) return REGDB_E_CLASSNOTREG;
    *object = platform::makeWmiLocator();
    return S_OK;
}

HRESULT CoInitializeSecurity(void*, LONG, void*, void*, DWORD, DWORD, void*, DWORD, void*) {
    static std::atomic_flag done = ATOMIC_FLAG_INIT;
    return done.test_and_set() ? RPC_E_TOO_LATE : S_OK;
}

HRESULT CoSetProxyBlanket(IUnknown*, DWORD, DWORD, LPCWSTR, DWORD, DWORD, void*, DWORD) {
    return S_OK;
}
