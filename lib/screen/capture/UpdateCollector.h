#pragma once

#include <mutex>

#include "screen/capture/ScreenStat.h"
#include "screen/capture/ScreenUpdate.h"

class IQDMScreenUpdateCollector {
public:
    virtual ~IQDMScreenUpdateCollector() = default;
    virtual void PushUpdate(const CQDMScreenUpdate& update) = 0;
    // All that has come since the last time, as one.
    virtual CQDMScreenUpdate TakeUpdates() = 0;
};

// Gathers what the providers report, on their threads, until the next picture is made.
class CQDMScreenUpdateCollector final : public IQDMScreenUpdateCollector {
public:
    explicit CQDMScreenUpdateCollector(CQDMScreenStat& statistics) : _statistics(statistics) {}

    // IQDMScreenUpdateCollector
    void PushUpdate(const CQDMScreenUpdate& update) override;
    CQDMScreenUpdate TakeUpdates() override;

private:
    CQDMScreenStat& _statistics;
    std::mutex _mutex;
    CQDMScreenUpdate _pending;
};
