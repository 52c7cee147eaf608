#pragma once

#include <chrono>

#include "screen/capture/Palette.h"
#include "screen/providers/ScreenUpdateProvider.h"

// Detects changes of the palette, on displays whose pixels are numbers of colours. It checks before a picture
// is made, at most twice a second.
class CQDMPalettePollProvider final : public CQDMScreenUpdateProvider {
protected:
    CQDMScreenUpdate CollectUpdate(const CQDMMonitor& monitor) override;

private:
    bool hasChanged(const CQDMMonitor& monitor);

    std::mutex _mutex;
    std::chrono::steady_clock::time_point _nextLook;
    CQDMPalette _palette;
};
