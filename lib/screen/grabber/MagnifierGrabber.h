#pragma once

#include "screen/grabber/SupportProcess.h"

// The magnifier grabber. It lets the support process make pictures without the hidden windows. They show what
// lies below these.
class CQDMScreenGrabberMagnifierIPC final : public IQDMScreenGrabberImpl,
                                            private TQDMLogFacilityW<CQDMScreenGrabberMagnifierIPC> {
public:
    // Returns null when this computer can't do it, or when it has failed for good before.
    static std::unique_ptr<IQDMScreenGrabberImpl> Create(CQDMCaptureScope& scope,
                                                         const QDMSupportProcessArguments& arguments);
    ~CQDMScreenGrabberMagnifierIPC() override;

    // Hides these windows in all pictures from now on.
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
    // Null after a failure. The grabber must then be replaced.
    std::unique_ptr<CQDMMagnifierWithSupportProc> _support;
};

// The magnifier's filter. It tells the support process before each picture which windows to hide.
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
