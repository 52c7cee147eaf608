#pragma once

#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/runtime/Log.h"

// The grabber that uses BitBlt: copies the visible pixels of the screen.
class CQDMScreenGrabberBitBltImpl final : public IQDMScreenGrabberImpl,
                                          private TQDMLogFacilityW<CQDMScreenGrabberBitBltImpl> {
public:
    explicit CQDMScreenGrabberBitBltImpl(CQDMCaptureScope& scope);
    ~CQDMScreenGrabberBitBltImpl() override;

    // IQDMScreenGrabberImpl
    QDMGrabResult GrabToDibSection(CQDMDIBSection& image, const CQDMRect& rect) override;
    QDMGrabResult GrabToByteArray(CQDMByteArrayImageBuffer&, const CQDMRect&) override {
        return QDMGrabResult::WrongBuffer;
    }
    bool OnScreenEvent(DWORD updateFlags) override;
    std::shared_ptr<CQDMImageBuffer> CreateImageBuffer() override;
    CQDMCaptureScope& GetCaptureScope() const override { return _scope; }

private:
    HDC openMonitor() const;

    CQDMCaptureScope& _scope;
};
