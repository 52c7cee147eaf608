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

// Makes each provider when the first one asks for it, and once for all.
class CQDMSingletonProviderFactory {
public:
    explicit CQDMSingletonProviderFactory(QDMMirrorDriverFinder findDriver)
        : _findDriver(std::move(findDriver)) {}

    // Null when there is no such provider, or this computer has nothing to tell it. Then the next one who
    // asks has it tried again.
    IQDMScreenUpdateProvider* GetScreenUpdateProvider(DWORD provider);
    IQDMMouseUpdateProvider* GetMouseUpdateProvider(DWORD provider);
    void ReleaseProvider(DWORD provider);

    // Whether the companion module has to tell of every change at once. Counts for providers that are still
    // to be made.
    void DisableWmHookDeferral(bool isDisabled) { _isDeferralDisabled = isDisabled; }

    // For the tables of providers.
    CQDMEventDispatcher& GetEventDispatcher() { return _events; }
    const QDMMirrorDriverFinder& GetDriverFinder() const { return _findDriver; }
    // Who wants to hear of the screen and who wants to hear of the pointer share
    // it.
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
