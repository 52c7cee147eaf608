#pragma once

#include <mutex>
#include <set>
#include <utility>

#include "screen/providers/ProviderFactory.h"
#include "screen/runtime/Log.h"

class CQDMProviderSubscription;

// Knows who uses which provider, and lets go of those that nobody uses.
class CQDMProviderManager {
public:
    explicit CQDMProviderManager(QDMMirrorDriverFinder findDriver) : _factory(std::move(findDriver)) {}

    bool SubscribeScreen(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor, DWORD provider);
    bool UnsubscribeScreen(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor, DWORD provider);
    bool SubscribeMouse(IQDMMouseUpdateCollector& collector, DWORD provider);
    bool UnsubscribeMouse(IQDMMouseUpdateCollector& collector, DWORD provider);
    // Has the collector's providers report what they know of the monitor.
    void NotifyScreenProviders(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor);
    // To the providers in the mask, for as long as it lives.
    std::unique_ptr<CQDMProviderSubscription> CreateSubscription(IQDMScreenUpdateCollector& collector,
                                                                 const CQDMMonitor& monitor, DWORD providers);
    void DisableWmHookDeferral(bool isDisabled) { _factory.DisableWmHookDeferral(isDisabled); }

private:
    struct Subscription {
        IQDMScreenUpdateCollector* collector;
        CQDMMonitor monitor;
        DWORD provider;

        bool operator<(const Subscription& other) const;
    };

    void releaseIfUnused(DWORD provider);

    CQDMSingletonProviderFactory _factory;
    std::mutex _mutex;
    std::set<Subscription> _subscriptions;
    std::set<std::pair<DWORD, IQDMMouseUpdateCollector*>> _mouseSubscriptions;
};

// One screen's part in the providers.
class CQDMProviderSubscription : private TQDMLogFacilityW<CQDMProviderSubscription> {
public:
    CQDMProviderSubscription(CQDMProviderManager& manager, IQDMScreenUpdateCollector& collector,
                             CQDMMonitor monitor, DWORD providers);
    ~CQDMProviderSubscription();
    CQDMProviderSubscription(const CQDMProviderSubscription&) = delete;
    CQDMProviderSubscription& operator=(const CQDMProviderSubscription&) = delete;

    // Goes on with that monitor.
    void Resubscribe(const CQDMMonitor& monitor);

    DWORD GetRequestedMask() const { return _requested; }
    DWORD GetSubscribedMask() const { return _subscribed; }

private:
    void subscribe(const CQDMMonitor& monitor);
    void unsubscribe(const CQDMMonitor& monitor);

    CQDMProviderManager& _manager;
    IQDMScreenUpdateCollector& _collector;
    CQDMMonitor _monitor;
    const DWORD _requested;
    DWORD _subscribed = 0;
};
