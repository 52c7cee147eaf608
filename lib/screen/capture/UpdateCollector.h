#pragma once

#include <mutex>

#include "screen/capture/ScreenStat.h"
#include "screen/capture/ScreenUpdate.h"

class IQDMScreenUpdateCollector {
public:
    virtual ~IQDMScreenUpdateCollector() = default;
    virtual void PushUpdate(const CQDMScreenUpdate& update) = 0;
    // Returns all updates since the last call, merged into one.
    virtual CQDMScreenUpdate TakeUpdates() = 0;
};

// Collects the updates of the providers from their threads, until the next picture is made.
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
