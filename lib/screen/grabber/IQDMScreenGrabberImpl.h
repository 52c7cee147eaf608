#pragma once

#include <memory>

#include "screen/display/CaptureScope.h"

class CQDMByteArrayImageBuffer;
class CQDMDIBSection;
class CQDMImageBuffer;
class CQDMIpcImageBuffer;

enum class QDMGrabResult : int {
    Done,
    // Worth another try.
    Failed,
    // The picture no longer has the size of what is to be seen.
    WrongSize,
    WrongBuffer,
    FailedForEver,
};

// Sees to it that no picture shows a hidden window.
class IQDMScreenFilter {
public:
    virtual ~IQDMScreenFilter() = default;
    // Before each grab, and after one that has succeeded. Whatever is not Done spoils it.
    virtual QDMGrabResult PrepareGrab(const CQDMRect& rect) = 0;
    virtual QDMGrabResult ApplyFilter(const CQDMRect&) { return QDMGrabResult::Done; }
};

// One way to get pixels from the screen into a picture. Used on one thread at a time.
class IQDMScreenGrabberImpl {
public:
    virtual ~IQDMScreenGrabberImpl() = default;

    // In the picture's own coordinates.
    virtual QDMGrabResult GrabToDibSection(CQDMDIBSection& image, const CQDMRect& rect) = 0;
    virtual QDMGrabResult GrabToByteArray(CQDMByteArrayImageBuffer& image, const CQDMRect& rect) = 0;
    virtual QDMGrabResult GrabToIpcBuffer(CQDMIpcImageBuffer&, const CQDMRect&) {
        return QDMGrabResult::WrongBuffer;
    }
    // True when another grabber has to take its place.
    virtual bool OnScreenEvent(DWORD updateFlags) = 0;
    // Null when nobody needs to be told what to hide.
    virtual std::unique_ptr<IQDMScreenFilter> CreateScreenFilter() { return nullptr; }
    // Of the size of what is to be seen; null when that fails.
    virtual std::shared_ptr<CQDMImageBuffer> CreateImageBuffer() = 0;
    virtual CQDMCaptureScope& GetCaptureScope() const = 0;
};
