#pragma once

#include "screen/capture/IQDMScreen.h"
#include "screen/grabber/IQDMScreenGrabber.h"
#include "screen/grabber/SupportProcess.h"
#include "screen/runtime/Log.h"

// Makes the grabbers, and chooses another one when the wanted one can't work.
class CQDMScreenGrabberFactory : private TQDMLogFacilityW<CQDMScreenGrabberFactory> {
public:
    CQDMScreenGrabberFactory(CQDMScreenStat& statistics, QDMSupportProcessArguments supportArguments)
        : TQDMLogFacilityW("CQDMScreenGrabberFactory"),
          _statistics(statistics),
          _supportArguments(std::move(supportArguments)) {}

    // Returns null if every possible grabber would show something hidden. The scope must outlive the result.
    std::unique_ptr<IQDMScreenGrabber> Create(QDMGrabber type, CQDMCaptureScope& scope) const;
    CQDMScreenStat& GetStatistics() const { return _statistics; }

private:
    CQDMScreenStat& _statistics;
    const QDMSupportProcessArguments _supportArguments;
};
