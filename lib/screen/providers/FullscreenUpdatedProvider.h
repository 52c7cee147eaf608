#pragma once

#include "screen/providers/ScreenUpdateProvider.h"

// Always reports the whole monitor as changed.
class CQDMFullscreenUpdatedProvider final : public CQDMScreenUpdateProvider {
protected:
    CQDMScreenUpdate CollectUpdate(const CQDMMonitor& monitor) override {
        return {CQDMRegion_Win32(monitor.rect), monitor, 0, nullptr};
    }
};
