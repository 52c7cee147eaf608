#pragma once

#include "screen/capture/UpdateCollector.h"

// Detects changes on the screen.
class IQDMScreenUpdateProvider {
public:
    virtual ~IQDMScreenUpdateProvider() = default;
    // The collector must unsubscribe before it is destroyed.
    virtual void Subscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) = 0;
    virtual bool Unsubscribe(IQDMScreenUpdateCollector& collector, const CQDMMonitor& monitor) = 0;
    // Called before a picture of the monitor is made.
    virtual void Poll(const CQDMMonitor& monitor) = 0;
};
