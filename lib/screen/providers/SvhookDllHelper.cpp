#include "screen/providers/SvhookDllHelper.h"

#include "screen/runtime/Runtime.h"

bool CQDMSvhookDllHelper::InitDllHook() {
    const auto thread = GetCurrentThreadId();
    Log(QDMLogLevel::Debug, "[#%u] CQDMSvhookDllHelper::InitDllHook()", thread);
    if (!loadHookDll()) {
        Log(QDMLogLevel::Error, "[#%u] Failed to load the hook DLL.", thread);
        return false;
    }
    const auto init = _module.Find<BOOL (*)(LPCWSTR, LPCSTR, LPCWSTR)>("Init");
    if (!init || !init(QDMGetCompanyName(), QDMGetCompanyNameA(), QDMGetProductName())) {
        Log(QDMLogLevel::Error, "[#%u] Failed to initialize the hook DLL.", thread);
        return false;
    }
    const auto setHook = _module.Find<BOOL (*)()>("SetHook");
    if (setHook && setHook()) return true;
    Log(QDMLogLevel::Error, "[#%u] Failed to initialize hook (SetHook).", thread);
    return false;
}

bool CQDMSvhookDllHelper::loadHookDll() {
    UnloadHookDll();
    const bool isLoaded = _module.Load("qdmscrhook32.dll");
    const auto* const path = _module.GetPath().c_str();
    if (isLoaded) {
        Log(QDMLogLevel::Debug, "Replaced DLL loaded. (%s)", path);
    } else {
        *path ? Log(QDMLogLevel::Error, "Could not load DLL. (%s)", path)
              : Log(QDMLogLevel::Error, "Dll duplication returned with empty file name!");
    }
    return isLoaded;
}

bool CQDMSvhookDllHelper::InitDllHwnd(HWND window, WNDPROC procedure) const {
    const auto setHwnd = _module.Find<BOOL (*)(HWND)>("SetHwnd");
    const auto setCallback = _module.Find<void (*)(WNDPROC)>("SetHookCallback");
    const bool isSet = setHwnd && setCallback && setHwnd(window);
    Log(isSet ? QDMLogLevel::Debug : QDMLogLevel::Error, "CQDMSvhookDllHelper::SetHwnd(%p) %s", window,
        isSet ? "SUCCEEDED" : "FAILED");
    if (isSet) setCallback(procedure);
    return isSet;
}

void CQDMSvhookDllHelper::SetWmHookDeferralEnabled(bool isEnabled) const {
    if (const auto set = _module.Find<void (*)(BOOL)>("SetWmHookDeferralEnabled")) set(isEnabled);
}

void CQDMSvhookDllHelper::UnloadHookDll() {
    if (!_module) return;
    if (const auto unHook = _module.Find<void (*)()>("UnHook")) unHook();
    const bool isFreed = _module.Unload();
    Log(isFreed ? QDMLogLevel::Info : QDMLogLevel::Error, "Freeing the loaded dynamic-link library is %s",
        isFreed ? "SUCCEEDED" : "FAILED");
}
