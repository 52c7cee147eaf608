#pragma once

#include <optional>

#include "screen/providers/SvhookDllHelper.h"
#include "screen/runtime/Rect.h"
#include "screen/runtime/ThreadHelper.h"

// Gets reports about the screen, on any thread.
class IQDMSvhookMsgReceiver {
public:
    virtual ~IQDMSvhookMsgReceiver() = default;
    virtual void OnDisplayChange() = 0;
    virtual void OnCompositionChanged() = 0;
    virtual void OnSessionChangeRequest() = 0;
    virtual void OnFullscreen() = 0;
    // Only called with the companion module.
    virtual void OnWindowRect(const CQDMRect&) {}
    virtual void OnCursorChanged() {}
    virtual void OnCursorMoved() {}
    // The module has ended and will report nothing more.
    virtual void OnHookDestroy() {}
};

// An invisible window that gets messages about the screen from Windows and, if wanted, from the companion
// module.
class CQDMSvhookWindowHelper final : private CQDMThreadHelper,
                                     private TQDMLogFacilityW<CQDMSvhookWindowHelper> {
public:
    explicit CQDMSvhookWindowHelper(IQDMSvhookMsgReceiver& receiver)
        : TQDMLogFacilityW("CQDMSvhookWindowHelper"), _receiver(receiver) {}
    ~CQDMSvhookWindowHelper() override { Stop(); }

    // Starts without the module.
    bool Start();
    // Starts with the module. If `isDeferred`, the module may collect changes for a moment.
    bool StartWithHook(bool isDeferred);
    // After this, the receiver gets no more calls.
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
