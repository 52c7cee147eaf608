#pragma once

#include <memory>

#include "screen/display/CaptureScope.h"

class CQDMByteArrayImageBuffer;
class CQDMDIBSection;
class CQDMImageBuffer;
class CQDMIpcImageBuffer;

enum class QDMGrabResult : int {
    Done,
    // Another try may succeed.
    Failed,
    // The size of the picture no longer fits the visible area.
    WrongSize,
    WrongBuffer,
    FailedForEver,
};

// Makes sure that no picture shows a hidden window.
class IQDMScreenFilter {
public:
    virtual ~IQDMScreenFilter() = default;
    // Called before each grab, and again after a successful one. The picture is only valid if both return
    // Done.
    virtual QDMGrabResult PrepareGrab(const CQDMRect& rect) = 0;
    virtual QDMGrabResult ApplyFilter(const CQDMRect&) { return QDMGrabResult::Done; }
};

// One way to get pixels from the screen. Used on one thread at a time.
class IQDMScreenGrabberImpl {
public:
    virtual ~IQDMScreenGrabberImpl() = default;

    // In the coordinates of the picture.
    virtual QDMGrabResult GrabToDibSection(CQDMDIBSection& image, const CQDMRect& rect) = 0;
    virtual QDMGrabResult GrabToByteArray(CQDMByteArrayImageBuffer& image, const CQDMRect& rect) = 0;
    virtual QDMGrabResult GrabToIpcBuffer(CQDMIpcImageBuffer&, const CQDMRect&) {
        return QDMGrabResult::WrongBuffer;
    }
    // Returns true when the grabber must be replaced.
    virtual bool OnScreenEvent(DWORD updateFlags) = 0;
    // Returns null when the grabber hides windows by itself.
    virtual std::unique_ptr<IQDMScreenFilter> CreateScreenFilter() { return nullptr; }
    // Makes a picture of the size of the visible area. Returns null on failure.
    virtual std::shared_ptr<CQDMImageBuffer> CreateImageBuffer() = 0;
    virtual CQDMCaptureScope& GetCaptureScope() const = 0;
};
