#include "screen/providers/ProviderManager.h"

#include <algorithm>
#include <utility>

#include "screen/capture/IQDMScreen.h"

bool CQDMProviderManager::Subscription::operator<(const Subscription& other) const {
    if (collector != other.collector) return collector < other.collector;
    if (provider != other.provider) return provider < other.provider;
    return CQDMMonitorOrder()(monitor, other.monitor);
}

bool CQDMProviderManager::SubscribeScreen(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor,
                                          DWORD provider) {
    const std::lock_guard lock(_mutex);
    auto* const source = _factory.GetScreenUpdateProvider(provider);
    if (!source) return false;
    source->Subscribe(collector, monitor);
    _subscriptions.insert({&collector, monitor, provider});
    return true;
}

bool CQDMProviderManager::UnsubscribeScreen(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor,
                                            DWORD provider) {
    const std::lock_guard lock(_mutex);
    if (_subscriptions.erase({&collector, monitor, provider}) == 0) return false;
    if (auto* const source = _factory.GetScreenUpdateProvider(provider)) {
        source->Unsubscribe(collector, monitor);
    }
    releaseIfUnused(provider);
    return true;
}

bool CQDMProviderManager::SubscribeMouse(IQDMMouseUpdateCollector& collector, DWORD provider) {
    const std::lock_guard lock(_mutex);
    auto* const source = _factory.GetMouseUpdateProvider(provider);
    if (!source) return false;
    source->AddListener(collector);
    _mouseSubscriptions.emplace(provider, &collector);
    return true;
}

bool CQDMProviderManager::UnsubscribeMouse(IQDMMouseUpdateCollector& collector, DWORD provider) {
    const std::lock_guard lock(_mutex);
    if (_mouseSubscriptions.erase({provider, &collector}) == 0) return false;
    if (auto* const source = _factory.GetMouseUpdateProvider(provider)) source->RemoveListener(collector);
    releaseIfUnused(provider);
    return true;
}

void CQDMProviderManager::releaseIfUnused(DWORD provider) {
    const bool isUsed = std::any_of(_subscriptions.begin(), _subscriptions.end(),
                                    [&](const auto& entry) { return entry.provider == provider; }) ||
                        std::any_of(_mouseSubscriptions.begin(), _mouseSubscriptions.end(),
                                    [&](const auto& entry) { return entry.first == provider; });
    if (!isUsed) _factory.ReleaseProvider(provider);
}

void CQDMProviderManager::NotifyScreenProviders(IQDMScreenUpdateCollector& collector,
                                                const CQDMMonitor& monitor) {
    const std::lock_guard lock(_mutex);
    for (const auto& entry : _subscriptions) {
        if (entry.collector != &collector || entry.monitor != monitor) continue;
        _factory.GetScreenUpdateProvider(entry.provider)->Poll(monitor);
    }
}

std::unique_ptr<CQDMProviderSubscription> CQDMProviderManager::CreateSubscription(
    IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor, DWORD providers) {
    return std::make_unique<CQDMProviderSubscription>(*this, collector, monitor, providers);
}

CQDMProviderSubscription::CQDMProviderSubscription(CQDMProviderManager& manager,
                                                   IQDMScreenUpdateCollector& collector, CQDMMonitor monitor,
                                                   DWORD providers)
    : _manager(manager), _collector(collector), _monitor(std::move(monitor)), _requested(providers) {
    subscribe(_monitor);
}

CQDMProviderSubscription::~CQDMProviderSubscription() {
    unsubscribe(_monitor);
}

void CQDMProviderSubscription::Resubscribe(const CQDMMonitor& monitor) {
    // Nothing to do. Starting a provider takes time, and changes would be missed meanwhile.
    if (monitor == _monitor && _subscribed == _requested) return;
    _subscribed = 0;
    if (monitor == _monitor) {
        unsubscribe(_monitor);
        subscribe(monitor);
    } else {
        // Subscribe first, so that providers in use are not stopped between the two steps.
        subscribe(monitor);
        unsubscribe(_monitor);
    }
    _monitor = monitor;
}

void CQDMProviderSubscription::subscribe(const CQDMMonitor& monitor) {
    Log(QDMLogLevel::Debug, "ManageProviderSubscriptions %u", 1);
    for (DWORD provider = 1; provider <= QDMFullscreenUpdatedProvider; provider <<= 1) {
        if (!(_requested & provider)) continue;
        if (provider == QDMDiffPicker || _manager.SubscribeScreen(_collector, monitor, provider)) {
            _subscribed |= provider;
        } else {
            Log(QDMLogLevel::Error, "Failed to subscribe to provider #%u!", provider);
        }
    }
}

void CQDMProviderSubscription::unsubscribe(const CQDMMonitor& monitor) {
    Log(QDMLogLevel::Debug, "ManageProviderSubscriptions %u", 0);
    for (DWORD provider = 1; provider <= QDMFullscreenUpdatedProvider; provider <<= 1) {
        if (!(_requested & provider) || provider == QDMDiffPicker) continue;
        if (!_manager.UnsubscribeScreen(_collector, monitor, provider)) {
            Log(QDMLogLevel::Error, "Failed to unsubscribe from provider #%u!", provider);
        }
    }
}
