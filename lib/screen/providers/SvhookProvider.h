#pragma once

#include "screen/mouse/MouseUpdateProvider.h"
#include "screen/providers/HookDrivenProvider.h"
#include "screen/providers/SvhookWindowHelper.h"

// Hears from the companion module which windows have changed, and what the pointer does.
class CQDMSvhookProvider final : public CQDMHookDrivenProvider,
                                 public CQDMMouseUpdateProvider,
                                 private IQDMSvhookMsgReceiver,
                                 private TQDMLogFacilityW<CQDMSvhookProvider> {
public:
    // Null when this screen does not tell of its changes.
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
    // The module has ended, so everything may have changed at any time.
    std::atomic<bool> _isBlind = false;
};
