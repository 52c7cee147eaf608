#pragma once

#include <functional>
#include <memory>

#include "screen/capture/ScreenUpdate.h"

class CQDMImageBuffer;

// Speaks to a display driver that keeps a copy of the screen and knows what has changed in it. What fails,
// fails for ever.
class IQDMMirrorDriverAgent {
public:
    virtual ~IQDMMirrorDriverAgent() = default;
    // All over the desktop, since the last time.
    virtual bool GetChangeFlagsAndRects(CQDMScreenUpdate& changes) = 0;
    // Copies a part of the desktop into the monitor's picture, and adds what was elsewhere on it before.
    virtual bool GetImageAndMoves(CQDMImageBuffer& image, const CQDMRect& monitor, const CQDMRect& rect,
                                  CQDMRegionSet& moves) = 0;
};

// Null when there is no driver.
using QDMMirrorDriverFinder = std::function<std::unique_ptr<IQDMMirrorDriverAgent>()>;
std::unique_ptr<IQDMMirrorDriverAgent> QDMFindMirrorDriver();
