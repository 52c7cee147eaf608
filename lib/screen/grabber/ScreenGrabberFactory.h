#pragma once

#include "screen/capture/IQDMScreen.h"
#include "screen/grabber/IQDMScreenGrabber.h"
#include "screen/grabber/SupportProcess.h"
#include "screen/runtime/Log.h"

// Knows which grabbers there are, and which one takes the place of another.
class CQDMScreenGrabberFactory : private TQDMLogFacilityW<CQDMScreenGrabberFactory> {
public:
    CQDMScreenGrabberFactory(CQDMScreenStat& statistics, QDMSupportProcessArguments supportArguments)
        : TQDMLogFacilityW("CQDMScreenGrabberFactory"),
          _statistics(statistics),
          _supportArguments(std::move(supportArguments)) {}

    // Null rather than one that would show what is not to be seen. The scope has to outlive it.
    std::unique_ptr<IQDMScreenGrabber> Create(QDMGrabber type, CQDMCaptureScope& scope) const;
    CQDMScreenStat& GetStatistics() const { return _statistics; }

private:
    CQDMScreenStat& _statistics;
    const QDMSupportProcessArguments _supportArguments;
};
