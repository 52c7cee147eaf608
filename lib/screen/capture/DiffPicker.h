#pragma once

#include "screen/capture/ScanlineEnum.h"
#include "screen/grabber/IQDMScreenGrabber.h"
#include "screen/runtime/Log.h"

class CQDMImageBuffer;
class CQDMScreenStat;

// What differs between two pictures of one format, in a part of them. False when nothing does, or it is no
// part of them.
bool QDMTrimChangedRect(CQDMImageBuffer& current, CQDMImageBuffer& previous, const CQDMRect& rect,
                        CQDMRect& result);

// Finds out what has changed on the screen where nobody tells: it compares the pictures.
class CQDMDiffPicker : private TQDMLogFacilityW<CQDMDiffPicker> {
public:
    // Both have to outlive it.
    CQDMDiffPicker(IQDMScreenGrabber& grabber, CQDMScreenStat& statistics);

    // Brings the first picture up to date where it looks, and adds what is new in it compared with the second
    // one. Each call looks at another part of the screen, and around what it finds there.
    QDMGrabResult Pick(CQDMImageBuffer& image, CQDMImageBuffer& reference, CQDMRegion_Win32& changes);

private:
    QDMGrabResult grab(CQDMImageBuffer& image, const CQDMRect& rect);
    // Adds what differs there. Whether there was anything.
    QDMGrabResult compare(CQDMImageBuffer& image, CQDMImageBuffer& reference, const CQDMRect& strip,
                          CQDMRect& found, bool& isDifferent);
    QDMGrabResult follow(CQDMImageBuffer& image, CQDMImageBuffer& reference, const CQDMRect& band,
                         CQDMRect& found);

    IQDMScreenGrabber& _grabber;
    CQDMScreenStat& _statistics;
    // Fetching all of it costs no more than fetching a few lines.
    const bool _isEntireScreen;
    CQDMRect _area;
    CQDMScanlineEnum _bands{2};
};
