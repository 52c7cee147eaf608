#pragma once

#include "screen/capture/ScreenStat.h"
#include "screen/grabber/IQDMScreenGrabber.h"
#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/runtime/Log.h"

// The common part of all grabbers: it counts, applies the filter, and stops for good when the grabber must be
// replaced.
class CQDMScreenGrabber final : public IQDMScreenGrabber, private TQDMLogFacilityW<CQDMScreenGrabber> {
public:
    CQDMScreenGrabber(std::unique_ptr<IQDMScreenGrabberImpl> implementation, CQDMScreenStat& statistics);

    // IQDMScreenGrabber
    bool OnScreenEvent(DWORD updateFlags) override;
    std::shared_ptr<CQDMImageBuffer> CreateImageBuffer() override;
    QDMGrabResult Grab(CQDMImageBuffer* image, const CQDMRect& rect) override;
    CQDMCaptureScope& GetCaptureScope() override { return _implementation->GetCaptureScope(); }

private:
    QDMGrabResult grab(CQDMImageBuffer& image, const CQDMRect& rect);

    const std::unique_ptr<IQDMScreenGrabberImpl> _implementation;
    // Null when the grabber hides windows by itself.
    const std::unique_ptr<IQDMScreenFilter> _filter;
    CQDMScreenStat& _statistics;
    bool _hasFailedForEver = false;
};
