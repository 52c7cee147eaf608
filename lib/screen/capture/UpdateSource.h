#pragma once

#include "screen/capture/DiffPicker.h"
#include "screen/capture/IQDMScreen.h"
#include "screen/capture/RectList.h"
#include "screen/capture/UpdateCollector.h"
#include "screen/grabber/ScreenGrabberFactory.h"

// Turns what has changed into pictures: the whole area first, then one changed part with each frame.
class CQDMUpdateSource final : public IQDMScreenFrameSource, private TQDMLogFacilityW<CQDMUpdateSource> {
public:
    // Null when there is no way to get at the pixels. All that it is given has to outlive it. With the
    // difference picker it finds changes that nobody reports.
    static std::unique_ptr<CQDMUpdateSource> Create(const CQDMScreenGrabberFactory& grabbers, QDMGrabber type,
                                                    CQDMCaptureScope& scope,
                                                    IQDMScreenUpdateCollector& collector,
                                                    bool usesDiffPicker);

    // IQDMScreenFrameSource
    DWORD GetNextFrame(CQDMFrame& frame) override;
    DWORD ReleaseFrame() override { return QDMSuccess; }

private:
    CQDMUpdateSource(const CQDMScreenGrabberFactory& grabbers, QDMGrabber type, CQDMCaptureScope& scope,
                     IQDMScreenUpdateCollector& collector, bool usesDiffPicker);

    bool createGrabber();
    bool createImage();
    bool isWhole() const { return !_grabber || !_image || _frameFlags & CQDMFrame::Recreated; }
    void updatePalette();
    DWORD gatherUpdates();
    DWORD prepareGrabber();
    DWORD grabNext(CQDMFrame& frame);
    void pickDifferences(CQDMFrame& frame);

    const CQDMScreenGrabberFactory& _grabbers;
    const QDMGrabber _type;
    CQDMCaptureScope& _scope;
    IQDMScreenUpdateCollector& _collector;
    const bool _usesDiffPicker;

    std::unique_ptr<IQDMScreenGrabber> _grabber;
    std::shared_ptr<CQDMImageBuffer> _image;
    // Both only with the difference picker. What was handed out so far, to compare with.
    std::unique_ptr<CQDMDiffPicker> _diffPicker;
    std::unique_ptr<CQDMImageBuffer> _reference;
    // For the next frame that has something new.
    DWORD _frameFlags = 0;
    // What was to be seen when the changes were gathered last.
    CQDMRect _area;
    // On the desktop; they wait until the list is empty.
    CQDMRegion_Win32 _changes;
    // Nobody reports that a window is to be hidden from now on, or no longer.
    CQDMWindows _excluded;
    CQDMRectList _rects;
};
