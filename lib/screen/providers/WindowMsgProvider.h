#pragma once

#include "screen/display/InputDesktopSwitcher.h"
#include "screen/providers/EventDispatcher.h"
#include "screen/providers/HookDrivenProvider.h"
#include "screen/providers/SvhookWindowHelper.h"

// Hears from the system that the display, the desktop or its way to draw is another one.
class CQDMWindowMsgProvider final : public CQDMHookDrivenProvider,
                                    private IQDMSvhookMsgReceiver,
                                    private TQDMLogFacilityW<CQDMWindowMsgProvider> {
public:
    // Null when it can't hear anything. The dispatcher has to outlive it.
    static std::shared_ptr<CQDMWindowMsgProvider> Create(CQDMEventDispatcher& events);
    ~CQDMWindowMsgProvider() override;

private:
    explicit CQDMWindowMsgProvider(CQDMEventDispatcher& events);

    // CQDMHookDrivenProvider
    bool OnThreadInit() override;
    void OnInterval() override;

    // IQDMSvhookMsgReceiver
    void OnDisplayChange() override;
    void OnCompositionChanged() override { AddFlags(CQDMScreenUpdate::CompositionChanged); }
    void OnSessionChangeRequest() override { AddFlags(CQDMScreenUpdate::SessionChangeRequested); }
    void OnFullscreen() override { AddFlags(CQDMScreenUpdate::RefreshAll); }

    CQDMEventDispatcher& _events;
    std::vector<CQDMMonitor> _monitors;
    CQDMSvhookWindowHelper _window{*this};
    CQDMInputDesktopSwitcher _desktop;
};
