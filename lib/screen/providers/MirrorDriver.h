#pragma once

#include <functional>
#include <memory>

#include "screen/capture/ScreenUpdate.h"

class CQDMImageBuffer;

// The mirror driver: a display driver that keeps a copy of the screen and records its changes. After a
// failure, all later calls fail.
class IQDMMirrorDriverAgent {
public:
    virtual ~IQDMMirrorDriverAgent() = default;
    // Returns the changes of the whole desktop since the last call.
    virtual bool GetChangeFlagsAndRects(CQDMScreenUpdate& changes) = 0;
    // Copies a part of the desktop into the picture of the monitor, and adds the parts that have only moved.
    virtual bool GetImageAndMoves(CQDMImageBuffer& image, const CQDMRect& monitor, const CQDMRect& rect,
                                  CQDMRegionSet& moves) = 0;
};

// Returns null when there is no driver.
using QDMMirrorDriverFinder = std::function<std::unique_ptr<IQDMMirrorDriverAgent>()>;
std::unique_ptr<IQDMMirrorDriverAgent> QDMFindMirrorDriver();
