#pragma once

#include <mutex>
#include <set>
#include <utility>

#include "screen/providers/ProviderFactory.h"
#include "screen/runtime/Log.h"

class CQDMProviderSubscription;

// Keeps the list of users of each provider, and destroys providers without a user.
class CQDMProviderManager {
public:
    explicit CQDMProviderManager(QDMMirrorDriverFinder findDriver) : _factory(std::move(findDriver)) {}

    bool SubscribeScreen(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor, DWORD provider);
    bool UnsubscribeScreen(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor, DWORD provider);
    bool SubscribeMouse(IQDMMouseUpdateCollector& collector, DWORD provider);
    bool UnsubscribeMouse(IQDMMouseUpdateCollector& collector, DWORD provider);
    // Makes the providers of the collector report their changes of the monitor.
    void NotifyScreenProviders(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor);
    // Subscribes to the providers in the mask, as long as the result lives.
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

// The subscription of one screen to its providers.
class CQDMProviderSubscription : private TQDMLogFacilityW<CQDMProviderSubscription> {
public:
    CQDMProviderSubscription(CQDMProviderManager& manager, IQDMScreenUpdateCollector& collector,
                             CQDMMonitor monitor, DWORD providers);
    ~CQDMProviderSubscription();
    CQDMProviderSubscription(const CQDMProviderSubscription&) = delete;
    CQDMProviderSubscription& operator=(const CQDMProviderSubscription&) = delete;

    // Changes to another monitor.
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
