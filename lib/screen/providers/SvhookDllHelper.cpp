#include "screen/providers/SvhookDllHelper.h"

#include <utility>

#include "common/Folders.h"
#include "screen/providers/DllDuplicator.h"
#include "screen/runtime/Runtime.h"
#include "text/Text.h"

template <typename Function>
Function CQDMSvhookDllHelper::find(const char* name) const {
    return _module ? reinterpret_cast<Function>(GetProcAddress(_module, name)) : nullptr;
}

bool CQDMSvhookDllHelper::InitDllHook() {
    const auto thread = GetCurrentThreadId();
    Log(QDMLogLevel::Debug, "[#%u] CQDMSvhookDllHelper::InitDllHook()", thread);
    if (!loadHookDll()) {
        Log(QDMLogLevel::Error, "[#%u] Failed to load the hook DLL.", thread);
        return false;
    }
    const auto init = find<BOOL (*)(LPCWSTR, LPCSTR, LPCWSTR)>("Init");
    if (!init || !init(QDMGetCompanyName(), QDMGetCompanyNameA(), QDMGetProductName())) {
        Log(QDMLogLevel::Error, "[#%u] Failed to initialize the hook DLL.", thread);
        return false;
    }
    const auto setHook = find<BOOL (*)()>("SetHook");
    if (setHook && setHook()) return true;
    Log(QDMLogLevel::Error, "[#%u] Failed to initialize hook (SetHook).", thread);
    return false;
}

bool CQDMSvhookDllHelper::loadHookDll() {
    UnloadHookDll();
    _copy = CQDMDllDuplicator().Duplicate(common::util::getModuleDirectory() / "qdmscrhook32.dll");
    if (_copy.empty()) {
        Log(QDMLogLevel::Error, "Dll duplication returned with empty file name!");
        return false;
    }
    _module = LoadLibraryW(text::toWide(_copy.string()).c_str());
    if (!_module) {
        Log(QDMLogLevel::Error, "Could not load DLL. (%s)", _copy.c_str());
        return false;
    }
    Log(QDMLogLevel::Debug, "Replaced DLL loaded. (%s)", _copy.c_str());
    return true;
}

bool CQDMSvhookDllHelper::InitDllHwnd(HWND window, WNDPROC procedure) const {
    const auto setHwnd = find<BOOL (*)(HWND)>("SetHwnd");
    const auto setCallback = find<void (*)(WNDPROC)>("SetHookCallback");
    const bool isSet = setHwnd && setCallback && setHwnd(window);
    Log(isSet ? QDMLogLevel::Debug : QDMLogLevel::Error, "CQDMSvhookDllHelper::SetHwnd(%p) %s", window,
        isSet ? "SUCCEEDED" : "FAILED");
    if (isSet) setCallback(procedure);
    return isSet;
}

void CQDMSvhookDllHelper::SetWmHookDeferralEnabled(bool isEnabled) const {
    if (const auto set = find<void (*)(BOOL)>("SetWmHookDeferralEnabled")) set(isEnabled);
}

void CQDMSvhookDllHelper::UnloadHookDll() {
    if (!_module) return;
    if (const auto unHook = find<void (*)()>("UnHook")) unHook();
    const bool isFreed = FreeLibrary(std::exchange(_module, nullptr));
    Log(isFreed ? QDMLogLevel::Info : QDMLogLevel::Error, "Freeing the loaded dynamic-link library is %s",
        isFreed ? "SUCCEEDED" : "FAILED");
    std::error_code ignored;
    std::filesystem::remove(_copy, ignored);
}
