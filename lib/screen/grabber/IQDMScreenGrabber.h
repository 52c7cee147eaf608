#pragma once

#include "screen/grabber/IQDMScreenGrabberImpl.h"

class IQDMImageBuffer;

// Gets pixels from the screen.
class IQDMScreenGrabber {
public:
    virtual ~IQDMScreenGrabber() = default;

    // Returns true when the grabber must be replaced.
    virtual bool OnScreenEvent(DWORD updateFlags) = 0;
    virtual std::shared_ptr<CQDMImageBuffer> CreateImageBuffer() = 0;
    virtual QDMGrabResult Grab(CQDMImageBuffer* image, const CQDMRect& rect) = 0;
    virtual CQDMCaptureScope& GetCaptureScope() = 0;
};
