#pragma once

#include <atomic>

#include "screen/capture/ImageBuffer.h"
#include "screen/providers/EventDispatcher.h"
#include "screen/providers/MirrorDriver.h"
#include "screen/providers/ScreenUpdateProvider.h"
#include "screen/runtime/Log.h"

// Gets changes from the mirror driver, and the pixels with them.
class CQDMMirrorDriverProvider final : public CQDMScreenUpdateProvider,
                                       private TQDMLogFacilityW<CQDMMirrorDriverProvider> {
public:
    // Null without the driver. The dispatcher has to outlive it.
    static std::shared_ptr<CQDMMirrorDriverProvider> Create(CQDMEventDispatcher& events,
                                                            QDMMirrorDriverFinder findDriver);
    ~CQDMMirrorDriverProvider() override;

protected:
    // CQDMScreenUpdateProvider
    CQDMScreenUpdate CollectUpdate(const CQDMMonitor& monitor) override;

private:
    struct Copy {
        std::shared_ptr<CQDMImageBuffer> image;
        // On the desktop: what the picture has not got yet.
        CQDMRegion_Win32 missing;
    };

    CQDMMirrorDriverProvider(CQDMEventDispatcher& events, QDMMirrorDriverFinder findDriver);

    bool takeChanges();
    // Adds what the picture was missing.
    bool complete(Copy& copy, const CQDMMonitor& monitor, CQDMRegionSet& changes);

    CQDMEventDispatcher& _events;
    const QDMMirrorDriverFinder _findDriver;
    std::atomic<bool> _hasDisplayChanged = false;
    // Null when it has to be found again.
    std::unique_ptr<IQDMMirrorDriverAgent> _agent;
    CQDMHashMap<CQDMMonitor, Copy, CQDMMonitorHash> _copies;
};
