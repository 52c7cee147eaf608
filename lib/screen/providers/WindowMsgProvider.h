#pragma once

#include "screen/display/InputDesktopSwitcher.h"
#include "screen/providers/EventDispatcher.h"
#include "screen/providers/HookDrivenProvider.h"
#include "screen/providers/SvhookWindowHelper.h"

// Reports changes of the display, of the visible desktop and of the composition by Windows.
class CQDMWindowMsgProvider final : public CQDMHookDrivenProvider,
                                    private IQDMSvhookMsgReceiver,
                                    private TQDMLogFacilityW<CQDMWindowMsgProvider> {
public:
    // Returns null when the window can't be made. The dispatcher must outlive the result.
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
