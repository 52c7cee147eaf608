#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>

#include "screen/mouse/MouseUpdateProvider.h"
#include "screen/providers/EventDispatcher.h"
#include "screen/providers/IQDMScreenUpdateProvider.h"
#include "screen/providers/MirrorDriver.h"

class CQDMAccessibilityHookProvider;
class CQDMSvhookProvider;

// The provider factory. It makes each provider at its first use. All users share it.
class CQDMSingletonProviderFactory {
public:
    explicit CQDMSingletonProviderFactory(QDMMirrorDriverFinder findDriver)
        : _findDriver(std::move(findDriver)) {}

    // Returns null when there is no such provider, or this computer does not support it. The next call then
    // tries again.
    IQDMScreenUpdateProvider* GetScreenUpdateProvider(DWORD provider);
    IQDMMouseUpdateProvider* GetMouseUpdateProvider(DWORD provider);
    void ReleaseProvider(DWORD provider);

    // Whether the companion module must report each change at once. Takes effect for providers that are made
    // later.
    void DisableWmHookDeferral(bool isDisabled) { _isDeferralDisabled = isDisabled; }

    // For the functions that make the providers.
    CQDMEventDispatcher& GetEventDispatcher() { return _events; }
    const QDMMirrorDriverFinder& GetDriverFinder() const { return _findDriver; }
    // The providers for the screen and for the pointer share the hook.
    std::shared_ptr<CQDMSvhookProvider> GetHook();
    std::shared_ptr<CQDMAccessibilityHookProvider> GetAccessibilityHook();

private:
    const QDMMirrorDriverFinder _findDriver;
    CQDMEventDispatcher _events;
    std::mutex _mutex;
    std::map<DWORD, std::shared_ptr<IQDMScreenUpdateProvider>> _screenProviders;
    std::map<DWORD, std::shared_ptr<IQDMMouseUpdateProvider>> _mouseProviders;
    std::weak_ptr<CQDMSvhookProvider> _hook;
    std::weak_ptr<CQDMAccessibilityHookProvider> _accessibilityHook;
    std::atomic<bool> _isDeferralDisabled = false;
};
