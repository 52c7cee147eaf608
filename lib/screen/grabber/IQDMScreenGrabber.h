#pragma once

#include "screen/grabber/IQDMScreenGrabberImpl.h"

class IQDMImageBuffer;

// Gets pixels from the screen, in whatever way.
class IQDMScreenGrabber {
public:
    virtual ~IQDMScreenGrabber() = default;

    // True when another grabber has to take its place.
    virtual bool OnScreenEvent(DWORD updateFlags) = 0;
    virtual std::shared_ptr<CQDMImageBuffer> CreateImageBuffer() = 0;
    virtual QDMGrabResult Grab(CQDMImageBuffer* image, const CQDMRect& rect) = 0;
    virtual CQDMCaptureScope& GetCaptureScope() = 0;
};
