#pragma once

#include <optional>

#include "screen/providers/SvhookDllHelper.h"
#include "screen/runtime/Rect.h"
#include "screen/runtime/ThreadHelper.h"

// Hears what happens to the screen. On any thread.
class IQDMSvhookMsgReceiver {
public:
    virtual ~IQDMSvhookMsgReceiver() = default;
    virtual void OnDisplayChange() = 0;
    virtual void OnCompositionChanged() = 0;
    virtual void OnSessionChangeRequest() = 0;
    virtual void OnFullscreen() = 0;
    // Only with the companion module.
    virtual void OnWindowRect(const CQDMRect&) {}
    virtual void OnCursorChanged() {}
    virtual void OnCursorMoved() {}
    // The module will tell nothing more.
    virtual void OnHookDestroy() {}
};

// A window that nobody sees, for messages about the screen: from the system and, if that is wanted, from the
// companion module.
class CQDMSvhookWindowHelper final : private CQDMThreadHelper,
                                     private TQDMLogFacilityW<CQDMSvhookWindowHelper> {
public:
    explicit CQDMSvhookWindowHelper(IQDMSvhookMsgReceiver& receiver)
        : TQDMLogFacilityW("CQDMSvhookWindowHelper"), _receiver(receiver) {}
    ~CQDMSvhookWindowHelper() override { Stop(); }

    // Without the module.
    bool Start();
    // The module may gather changes for a moment.
    bool StartWithHook(bool isDeferred);
    // Nobody is called any more.
    void Stop();

private:
    // CQDMThreadHelper
    bool OnThreadInit() override;
    void Run() override;
    void RequestStop() override;

    static LRESULT windowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    bool onHookMessage(UINT message, LPARAM lParam) const;

    IQDMSvhookMsgReceiver& _receiver;
    std::optional<CQDMSvhookDllHelper> _module;
    HWND _window = nullptr;
};
