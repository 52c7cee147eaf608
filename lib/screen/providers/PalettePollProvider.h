#pragma once

#include <chrono>

#include "screen/capture/Palette.h"
#include "screen/providers/ScreenUpdateProvider.h"

// Where pixels only have the numbers of their colours, these may become others. Looks twice a second at most,
// when a picture is about to be made.
class CQDMPalettePollProvider final : public CQDMScreenUpdateProvider {
protected:
    CQDMScreenUpdate CollectUpdate(const CQDMMonitor& monitor) override;

private:
    bool hasChanged(const CQDMMonitor& monitor);

    std::mutex _mutex;
    std::chrono::steady_clock::time_point _nextLook;
    CQDMPalette _palette;
};
