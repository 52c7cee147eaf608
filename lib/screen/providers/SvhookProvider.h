#pragma once

#include "screen/mouse/MouseUpdateProvider.h"
#include "screen/providers/HookDrivenProvider.h"
#include "screen/providers/SvhookWindowHelper.h"

// Gets changed windows and the pointer's changes from the companion module.
class CQDMSvhookProvider final : public CQDMHookDrivenProvider,
                                 public CQDMMouseUpdateProvider,
                                 private IQDMSvhookMsgReceiver,
                                 private TQDMLogFacilityW<CQDMSvhookProvider> {
public:
    // Returns null when the system reports no changes.
    static std::shared_ptr<CQDMSvhookProvider> Create(bool isDeferred);
    ~CQDMSvhookProvider() override;

private:
    CQDMSvhookProvider() : TQDMLogFacilityW("CQDMSvhookProvider") {}

    // CQDMScreenUpdateProvider
    CQDMScreenUpdate CollectUpdate(const CQDMMonitor& monitor) override;

    // IQDMSvhookMsgReceiver
    void OnDisplayChange() override { AddFlags(CQDMScreenUpdate::DisplayChanged); }
    void OnCompositionChanged() override { AddFlags(CQDMScreenUpdate::CompositionChanged); }
    void OnSessionChangeRequest() override { AddFlags(CQDMScreenUpdate::SessionChangeRequested); }
    void OnFullscreen() override { AddFlags(CQDMScreenUpdate::RefreshAll); }
    void OnWindowRect(const CQDMRect& rect) override { AddRect(rect); }
    void OnCursorChanged() override;
    void OnCursorMoved() override { NotifyPosition(); }
    void OnHookDestroy() override { _isBlind = true; }

    CQDMSvhookWindowHelper _window{*this};
    // The module has ended. The whole screen may have changed.
    std::atomic<bool> _isBlind = false;
};
