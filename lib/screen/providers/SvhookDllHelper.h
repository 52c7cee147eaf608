#pragma once

#include "screen/providers/CopiedModule.h"
#include "screen/runtime/Log.h"
#include "windows.h"

// The companion module that reports changes on the screen.
class CQDMSvhookDllHelper : private TQDMLogFacilityW<CQDMSvhookDllHelper> {
public:
    CQDMSvhookDllHelper() : TQDMLogFacilityW("CQDMSvhookDllHelper") {}
    ~CQDMSvhookDllHelper() { UnloadHookDll(); }
    CQDMSvhookDllHelper(const CQDMSvhookDllHelper&) = delete;
    CQDMSvhookDllHelper& operator=(const CQDMSvhookDllHelper&) = delete;

    // Returns false when the system reports no changes.
    bool InitDllHook();
    // The module calls the procedure on a thread of its own.
    bool InitDllHwnd(HWND window, WNDPROC procedure) const;
    void SetWmHookDeferralEnabled(bool isEnabled) const;
    // After this, the module makes no more calls.
    void UnloadHookDll();

private:
    bool loadHookDll();

    CQDMCopiedModule _module;
};
