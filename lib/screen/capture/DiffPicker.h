#pragma once

#include "screen/capture/ScanlineEnum.h"
#include "screen/grabber/IQDMScreenGrabber.h"
#include "screen/runtime/Log.h"

class CQDMImageBuffer;
class CQDMScreenStat;

// Shrinks the rectangle to the part in which the pictures differ. Both must have the same format. Returns
// false when there is no difference, or the rectangle is not inside both.
bool QDMTrimChangedRect(CQDMImageBuffer& current, CQDMImageBuffer& previous, const CQDMRect& rect,
                        CQDMRect& result);

// Finds changes on the screen by comparing pictures, for systems that report none.
class CQDMDiffPicker : private TQDMLogFacilityW<CQDMDiffPicker> {
public:
    // Both must outlive this object.
    CQDMDiffPicker(IQDMScreenGrabber& grabber, CQDMScreenStat& statistics);

    // Fetches a part of the screen into `image`, compares it with `reference`, and adds the differences to
    // `changes`. Each call checks another part of the screen, and the area around each difference it finds.
    QDMGrabResult Pick(CQDMImageBuffer& image, CQDMImageBuffer& reference, CQDMRegion_Win32& changes);

private:
    QDMGrabResult grab(CQDMImageBuffer& image, const CQDMRect& rect);
    // Compares a strip and adds the differences. Returns whether there are any.
    QDMGrabResult compare(CQDMImageBuffer& image, CQDMImageBuffer& reference, const CQDMRect& strip,
                          CQDMRect& found, bool& isDifferent);
    QDMGrabResult follow(CQDMImageBuffer& image, CQDMImageBuffer& reference, const CQDMRect& band,
                         CQDMRect& found);

    IQDMScreenGrabber& _grabber;
    CQDMScreenStat& _statistics;
    // Fetching the whole screen costs no more than fetching a few lines.
    const bool _isEntireScreen;
    CQDMRect _area;
    CQDMScanlineEnum _bands{2};
};
