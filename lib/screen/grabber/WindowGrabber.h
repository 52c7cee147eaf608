#pragma once

#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/runtime/Log.h"

// Puts the picture together from single windows, each of them whole, whatever covers it on the screen. What
// no window gives is black. Subclasses say which windows are to be seen.
class CQDMWindowGrabber : public IQDMScreenGrabberImpl, protected TQDMLogFacilityW<CQDMWindowGrabber> {
public:
    ~CQDMWindowGrabber() override;

    // IQDMScreenGrabberImpl
    QDMGrabResult GrabToDibSection(CQDMDIBSection& image, const CQDMRect& rect) final;
    QDMGrabResult GrabToByteArray(CQDMByteArrayImageBuffer&, const CQDMRect&) final {
        return QDMGrabResult::WrongBuffer;
    }
    bool OnScreenEvent(DWORD updateFlags) final;
    std::unique_ptr<IQDMScreenFilter> CreateScreenFilter() final;
    std::shared_ptr<CQDMImageBuffer> CreateImageBuffer() final;
    CQDMCaptureScope& GetCaptureScope() const final { return _scope; }

    // Whether this computer keeps pictures of single windows.
    bool IsReady() const { return _canvas; }

protected:
    explicit CQDMWindowGrabber(CQDMCaptureScope& scope);

    struct Selection {
        CQDMWindows shown;
        // Each leaves a black place, except where others lie on it.
        CQDMWindows covered;
    };
    // Among all that are shown on the desktop. False when nobody knows.
    virtual bool SelectWindows(Selection& windows) const = 0;
    virtual bool ShowsDesktop() const = 0;

private:
    bool prepareCanvas(LONG width, LONG height);
    // Black without a source.
    bool draw(const CQDMWindow& window, const CQDMRect& rect, HDC source) const;

    CQDMCaptureScope& _scope;

    // Where the windows are put together. While it is there, the system keeps their pictures.
    const HDC _context;
    HANDLE _canvas = nullptr;
    LONG _width = 0;
    LONG _height = 0;
};
