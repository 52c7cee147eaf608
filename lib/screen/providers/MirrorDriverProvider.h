#pragma once

#include <atomic>

#include "screen/capture/ImageBuffer.h"
#include "screen/providers/EventDispatcher.h"
#include "screen/providers/MirrorDriver.h"
#include "screen/providers/ScreenUpdateProvider.h"
#include "screen/runtime/Log.h"

// Gets changes and pixels from the mirror driver.
class CQDMMirrorDriverProvider final : public CQDMScreenUpdateProvider,
                                       private TQDMLogFacilityW<CQDMMirrorDriverProvider> {
public:
    // Returns null without the driver. The dispatcher must outlive the result.
    static std::shared_ptr<CQDMMirrorDriverProvider> Create(CQDMEventDispatcher& events,
                                                            QDMMirrorDriverFinder findDriver);
    ~CQDMMirrorDriverProvider() override;

protected:
    // CQDMScreenUpdateProvider
    CQDMScreenUpdate CollectUpdate(const CQDMMonitor& monitor) override;

private:
    struct Copy {
        std::shared_ptr<CQDMImageBuffer> image;
        // In desktop coordinates: the parts that the picture still lacks.
        CQDMRegion_Win32 missing;
    };

    CQDMMirrorDriverProvider(CQDMEventDispatcher& events, QDMMirrorDriverFinder findDriver);

    bool takeChanges();
    // Fetches the missing parts.
    bool complete(Copy& copy, const CQDMMonitor& monitor, CQDMRegionSet& changes);

    CQDMEventDispatcher& _events;
    const QDMMirrorDriverFinder _findDriver;
    std::atomic<bool> _hasDisplayChanged = false;
    // Null when the driver must be found again.
    std::unique_ptr<IQDMMirrorDriverAgent> _agent;
    CQDMHashMap<CQDMMonitor, Copy, CQDMMonitorHash> _copies;
};
