#pragma once

#include <atomic>
#include <mutex>
#include <set>

#include "screen/capture/Screen.h"
#include "screen/display/Desktop.h"
#include "screen/effects/VisualEffectController.h"
#include "screen/server/IQDMScreenServer.h"

class CQDMScreenServer final : public IQDMScreenServer,
                               private IQDMScreenOwner,
                               private TQDMLogFacilityW<CQDMScreenServer> {
public:
    explicit CQDMScreenServer(QDMMirrorDriverFinder findDriver = QDMFindMirrorDriver);
    ~CQDMScreenServer() override;

    // IQDMScreenServer
    std::unique_ptr<IQDMScreen> CreateScreen() override;
    std::size_t EnumerateMonitors(std::vector<CQDMMonitor>& monitors) override {
        return QDMEnumerateMonitors(monitors);
    }
    DWORD ApplyVisualEffects(DWORD effects) override;
    DWORD UndoVisualEffects(DWORD effects) override;
    std::size_t EnumerateDesktops(std::vector<std::wstring>& names) override {
        return QDMEnumerateDesktops(names);
    }
    void SetValuePair(std::int32_t first, std::int32_t second) override {
        _valuePair = static_cast<std::uint64_t>(static_cast<std::uint32_t>(second)) << 32 |
                     static_cast<std::uint32_t>(first);
    }
    std::uint64_t GetValuePair() const override { return _valuePair; }
    void SetSupportProcessArguments(const std::wstring& first, const std::wstring& second,
                                    const std::wstring& third) override;
    void RegisterMouseEventHandler(IQDMMouseEventHandler& handler) override { _mouse.Register(handler); }
    void UnregisterMouseEventHandler(IQDMMouseEventHandler& handler) override { _mouse.Unregister(handler); }
    void DisableWmHookDeferral(bool isDisabled) override { _providers.DisableWmHookDeferral(isDisabled); }

private:
    // IQDMScreenOwner
    CQDMProviderManager& GetProviderManager() override { return _providers; }
    void RemoveScreen(IQDMScreen& screen) override;

    CQDMProviderManager _providers;
    CQDMMouseManager _mouse{_providers};
    std::mutex _mutex;
    std::set<IQDMScreen*> _screens;
    // Made at its first use.
    std::unique_ptr<CQDMVisualEffectController> _effects;
    QDMSupportProcessArguments _supportArguments;
    std::atomic<std::uint64_t> _valuePair = 100;
};
