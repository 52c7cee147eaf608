#pragma once

#include "screen/grabber/SupportProcess.h"

// Has a companion program make the picture, without the hidden windows: one sees what lies beneath.
class CQDMScreenGrabberMagnifierIPC final : public IQDMScreenGrabberImpl,
                                            private TQDMLogFacilityW<CQDMScreenGrabberMagnifierIPC> {
public:
    // Null when this computer can't do it, or has once failed for good.
    static std::unique_ptr<IQDMScreenGrabberImpl> Create(CQDMCaptureScope& scope,
                                                         const QDMSupportProcessArguments& arguments);
    ~CQDMScreenGrabberMagnifierIPC() override;

    // Has the program hide those, in what it makes from now on.
    bool PrepareFilter(const CQDMWindows& windows);

    // IQDMScreenGrabberImpl
    QDMGrabResult GrabToDibSection(CQDMDIBSection&, const CQDMRect&) override {
        return QDMGrabResult::WrongBuffer;
    }
    QDMGrabResult GrabToByteArray(CQDMByteArrayImageBuffer&, const CQDMRect&) override {
        return QDMGrabResult::WrongBuffer;
    }
    QDMGrabResult GrabToIpcBuffer(CQDMIpcImageBuffer& image, const CQDMRect& rect) override;
    bool OnScreenEvent(DWORD updateFlags) override;
    std::unique_ptr<IQDMScreenFilter> CreateScreenFilter() override;
    std::shared_ptr<CQDMImageBuffer> CreateImageBuffer() override;
    CQDMCaptureScope& GetCaptureScope() const override { return _scope; }

private:
    explicit CQDMScreenGrabberMagnifierIPC(CQDMCaptureScope& scope);

    CQDMCaptureScope& _scope;
    // Null when it has failed; then another grabber has to take the place of this one.
    std::unique_ptr<CQDMMagnifierWithSupportProc> _support;
};

// Names the windows to the companion program before each picture.
class CQDMScreenFilterMagnifierImpl final : public IQDMScreenFilter,
                                            private TQDMLogFacilityW<CQDMScreenFilterMagnifierImpl> {
public:
    explicit CQDMScreenFilterMagnifierImpl(CQDMScreenGrabberMagnifierIPC& grabber)
        : TQDMLogFacilityW("ScrFilterWithSupport"), _grabber(grabber) {}

    // IQDMScreenFilter
    QDMGrabResult PrepareGrab(const CQDMRect& rect) override;

private:
    CQDMScreenGrabberMagnifierIPC& _grabber;
};
