#pragma once

#include <mutex>
#include <set>

#include "screen/capture/Screen.h"
#include "screen/effects/VisualEffectController.h"
#include "screen/server/IQDMScreenServer.h"

class CQDMScreenServer final : public IQDMScreenServer,
                               private IQDMScreenOwner,
                               private TQDMLogFacilityW<CQDMScreenServer> {
public:
    CQDMScreenServer();
    ~CQDMScreenServer() override;

    // IQDMScreenServer
    std::unique_ptr<IQDMScreen> CreateScreen() override;
    std::size_t EnumerateMonitors(std::vector<CQDMMonitor>& monitors) override {
        return QDMEnumerateMonitors(monitors);
    }
    DWORD ApplyVisualEffects(DWORD effects) override;
    DWORD UndoVisualEffects(DWORD effects) override;
    void RegisterMouseEventHandler(IQDMMouseEventHandler& handler) override { _mouse.Register(handler); }
    void UnregisterMouseEventHandler(IQDMMouseEventHandler& handler) override { _mouse.Unregister(handler); }

private:
    // IQDMScreenOwner
    CQDMProviderManager& GetProviderManager() override { return _providers; }
    void RemoveScreen(IQDMScreen& screen) override;

    CQDMProviderManager _providers;
    CQDMMouseManager _mouse{_providers};
    std::mutex _mutex;
    std::set<IQDMScreen*> _screens;
    // Once somebody has asked for it.
    std::unique_ptr<CQDMVisualEffectController> _effects;
};
