#pragma once

#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/runtime/Log.h"

// Composes the picture from single windows. Each window is complete, even where another one covers it on the
// screen. The rest is black. Subclasses choose the windows.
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

    // Whether Windows keeps pictures of single windows.
    bool IsReady() const { return _canvas; }

protected:
    explicit CQDMWindowGrabber(CQDMCaptureScope& scope);

    struct Selection {
        CQDMWindows shown;
        // Each of these leaves a black area, except where other windows lie above it.
        CQDMWindows covered;
    };
    // Chooses among all visible windows. Returns false when the choice can't be made.
    virtual bool SelectWindows(Selection& windows) const = 0;
    virtual bool ShowsDesktop() const = 0;

private:
    bool prepareCanvas(LONG width, LONG height);
    // Without a source, draws a black area.
    bool draw(const CQDMWindow& window, const CQDMRect& rect, HDC source) const;

    CQDMCaptureScope& _scope;

    // The picture is composed here. While it exists, Windows keeps the pictures of the windows.
    const HDC _context;
    HANDLE _canvas = nullptr;
    LONG _width = 0;
    LONG _height = 0;
};
