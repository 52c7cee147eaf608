#pragma once

#include <set>

#include "screen/providers/IQDMScreenUpdateProvider.h"
#include "screen/runtime/HashMap.h"
#include "screen/runtime/ReaderWriterLock.h"

// What all providers have in common: they know who wants to hear of which monitor.
class CQDMScreenUpdateProvider : public IQDMScreenUpdateProvider {
public:
    // IQDMScreenUpdateProvider
    void Subscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) override;
    bool Unsubscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) override;
    void Poll(const CQDMMonitor& monitor) override;

protected:
    // What there is to tell of the monitor.
    virtual CQDMScreenUpdate CollectUpdate(const CQDMMonitor& monitor) = 0;
    // An update of the whole desktop concerns everybody, as every update concerns who watches all of it.
    void Notify(const CQDMScreenUpdate& update);

private:
    CQDMLightRWLock _lock;
    CQDMHashMap<CQDMMonitor, std::set<IQDMScreenUpdateCollector*>, CQDMMonitorHash> _collectors;
};
