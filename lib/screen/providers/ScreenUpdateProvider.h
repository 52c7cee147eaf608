#pragma once

#include <set>

#include "screen/providers/IQDMScreenUpdateProvider.h"
#include "screen/runtime/HashMap.h"
#include "screen/runtime/ReaderWriterLock.h"

// The common part of all providers: the list of subscribers, with the monitor of each.
class CQDMScreenUpdateProvider : public IQDMScreenUpdateProvider {
public:
    // IQDMScreenUpdateProvider
    void Subscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) override;
    bool Unsubscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) override;
    void Poll(const CQDMMonitor& monitor) override;

protected:
    // Returns the known changes of the monitor.
    virtual CQDMScreenUpdate CollectUpdate(const CQDMMonitor& monitor) = 0;
    // Reports an update to the subscribers of its monitor. Updates of the whole desktop go to all
    // subscribers. Subscribers of the whole desktop get all updates.
    void Notify(const CQDMScreenUpdate& update);

private:
    CQDMLightRWLock _lock;
    CQDMHashMap<CQDMMonitor, std::set<IQDMScreenUpdateCollector*>, CQDMMonitorHash> _collectors;
};
