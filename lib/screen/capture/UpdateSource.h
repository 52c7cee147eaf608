#pragma once

#include "screen/capture/IQDMScreen.h"
#include "screen/capture/RectList.h"
#include "screen/capture/UpdateCollector.h"
#include "screen/grabber/ScreenGrabberFactory.h"

// Turns what has changed into pictures: the whole area first, then one changed part with each frame.
class CQDMUpdateSource final : public IQDMScreenFrameSource, private TQDMLogFacilityW<CQDMUpdateSource> {
public:
    // Null when there is no way to get at the pixels. All that it is given has to outlive it.
    static std::unique_ptr<CQDMUpdateSource> Create(const CQDMScreenGrabberFactory& grabbers, QDMGrabber type,
                                                    CQDMCaptureScope& scope,
                                                    IQDMScreenUpdateCollector& collector);

    // IQDMScreenFrameSource
    DWORD GetNextFrame(CQDMFrame& frame) override;
    DWORD ReleaseFrame() override { return QDMSuccess; }

private:
    CQDMUpdateSource(const CQDMScreenGrabberFactory& grabbers, QDMGrabber type, CQDMCaptureScope& scope,
                     IQDMScreenUpdateCollector& collector);

    bool createGrabber();
    bool createImage();
    bool isWhole() const { return !_grabber || !_image || _frameFlags & CQDMFrame::Recreated; }
    DWORD gatherUpdates();
    DWORD prepareGrabber();
    DWORD grabNext(CQDMFrame& frame);

    const CQDMScreenGrabberFactory& _grabbers;
    const QDMGrabber _type;
    CQDMCaptureScope& _scope;
    IQDMScreenUpdateCollector& _collector;

    std::unique_ptr<IQDMScreenGrabber> _grabber;
    std::shared_ptr<CQDMImageBuffer> _image;
    // For the next frame that has something new.
    DWORD _frameFlags = 0;
    // On the desktop; they wait until the list is empty.
    CQDMRegion_Win32 _changes;
    CQDMRectList _rects;
};
