#pragma once

#include "screen/capture/UpdateCollector.h"

// Learns in one way or another that something has changed on the screen.
class IQDMScreenUpdateProvider {
public:
    virtual ~IQDMScreenUpdateProvider() = default;
    // The collector has to unsubscribe before it goes.
    virtual void Subscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) = 0;
    virtual bool Unsubscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) = 0;
    // A picture of that monitor is about to be made.
    virtual void Poll(const CQDMMonitor& monitor) = 0;
};
