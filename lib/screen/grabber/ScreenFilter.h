#pragma once

#include <chrono>
#include <deque>
#include <map>

#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/runtime/Log.h"

// Sees to it that hidden windows stay hidden. Asked before and after each grab.
class IQDMScreenFilter {
public:
    virtual ~IQDMScreenFilter() = default;
    virtual QDMGrabResult PrepareGrab(const CQDMRect& rect) = 0;
    virtual QDMGrabResult ApplyFilter(const CQDMRect& rect) = 0;
};

// The picture has the hidden windows in it. This tells where, as the grabber's grabbed region.
class CQDMScreenFilterBitBltImpl final : public IQDMScreenFilter,
                                         private TQDMLogFacilityW<CQDMScreenFilterBitBltImpl> {
public:
    explicit CQDMScreenFilterBitBltImpl(IQDMScreenGrabberImpl& grabber)
        : TQDMLogFacilityW("ScreenFilterBitBlt"), _grabber(grabber) {}

    // IQDMScreenFilter
    QDMGrabResult PrepareGrab(const CQDMRect& rect) override;
    QDMGrabResult ApplyFilter(const CQDMRect& rect) override;

private:
    using Clock = std::chrono::steady_clock;
    struct Place {
        CQDMRect rect;
        // What no other window covers.
        CQDMRegion_Win32 visible;

        bool operator==(const Place& other) const { return rect == other.rect && visible == other.visible; }
    };
    using Places = std::map<CQDMWindow, Place>;

    // Where one was to be seen, and on its way from there.
    struct Trail {
        Clock::time_point end;
        CQDMRegion_Win32 region;
    };

    bool findWindows(Places& places);

    IQDMScreenGrabberImpl& _grabber;
    // On the desktop, before the grab.
    Places _places;
    std::deque<Trail> _trails;
};
