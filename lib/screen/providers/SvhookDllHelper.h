#pragma once

#include "screen/providers/CopiedModule.h"
#include "screen/runtime/Log.h"
#include "windows.h"

// The companion module that hears what happens on the screen.
class CQDMSvhookDllHelper : private TQDMLogFacilityW<CQDMSvhookDllHelper> {
public:
    CQDMSvhookDllHelper() : TQDMLogFacilityW("CQDMSvhookDllHelper") {}
    ~CQDMSvhookDllHelper() { UnloadHookDll(); }
    CQDMSvhookDllHelper(const CQDMSvhookDllHelper&) = delete;
    CQDMSvhookDllHelper& operator=(const CQDMSvhookDllHelper&) = delete;

    // False when the screen does not tell what happens there.
    bool InitDllHook();
    // The module calls the procedure on a thread of its own.
    bool InitDllHwnd(HWND window, WNDPROC procedure) const;
    void SetWmHookDeferralEnabled(bool isEnabled) const;
    // It calls nobody any more.
    void UnloadHookDll();

private:
    bool loadHookDll();

    CQDMCopiedModule _module;
};
