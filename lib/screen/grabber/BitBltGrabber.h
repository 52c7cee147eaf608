#pragma once

#include "screen/grabber/ScreenFilter.h"

// Has the system copy the screen's pixels.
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
    std::unique_ptr<IQDMScreenFilter> CreateScreenFilter() override;
    std::shared_ptr<CQDMImageBuffer> CreateImageBuffer() override;
    CQDMCaptureScope& GetCaptureScope() const override { return _scope; }
    CQDMRegion_Win32& GetGrabbedRegion() override { return _grabbed; }

private:
    HDC openMonitor() const;

    CQDMCaptureScope& _scope;
    CQDMRegion_Win32 _grabbed;
};
