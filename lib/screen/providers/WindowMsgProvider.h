#pragma once

#include "screen/display/InputDesktopSwitcher.h"
#include "screen/providers/HookDrivenProvider.h"
#include "screen/providers/SvhookWindowHelper.h"

// Hears from the system that the display, the desktop or its way to draw is another one.
class CQDMWindowMsgProvider final : public CQDMHookDrivenProvider,
                                    private IQDMSvhookMsgReceiver,
                                    private TQDMLogFacilityW<CQDMWindowMsgProvider> {
public:
    // Null when it can't hear anything.
    static std::shared_ptr<CQDMWindowMsgProvider> Create();
    ~CQDMWindowMsgProvider() override;

private:
    CQDMWindowMsgProvider() : TQDMLogFacilityW("CQDMWindowMsgProvider") {}

    // CQDMHookDrivenProvider
    bool OnThreadInit() override;
    void OnInterval() override;

    // IQDMSvhookMsgReceiver
    void OnDisplayChange() override { AddFlags(CQDMScreenUpdate::DisplayChanged); }
    void OnCompositionChanged() override { AddFlags(CQDMScreenUpdate::CompositionChanged); }
    void OnSessionChangeRequest() override { AddFlags(CQDMScreenUpdate::SessionChangeRequested); }
    void OnFullscreen() override { AddFlags(CQDMScreenUpdate::RefreshAll); }

    CQDMSvhookWindowHelper _window{*this};
    CQDMInputDesktopSwitcher _desktop;
};
