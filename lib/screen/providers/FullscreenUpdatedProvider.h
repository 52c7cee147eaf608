#pragma once

#include "screen/providers/ScreenUpdateProvider.h"

// Says that all of a monitor has changed, whenever it is asked.
class CQDMFullscreenUpdatedProvider final : public CQDMScreenUpdateProvider {
protected:
    CQDMScreenUpdate CollectUpdate(const CQDMMonitor& monitor) override {
        return {CQDMRegion_Win32(monitor.rect), monitor, 0, nullptr};
    }
};
