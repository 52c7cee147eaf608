#pragma once

#include "screen/capture/DiffPicker.h"
#include "screen/capture/IQDMScreen.h"
#include "screen/capture/RectList.h"
#include "screen/capture/UpdateCollector.h"
#include "screen/grabber/ScreenGrabberFactory.h"

// Turns changes into frames: the first frame has the whole area, and each later one a changed part.
class CQDMUpdateSource final : public IQDMScreenFrameSource, private TQDMLogFacilityW<CQDMUpdateSource> {
public:
    // Returns null when there is no way to get the pixels. All arguments must outlive the result. The
    // difference picker finds changes that no provider reports.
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
    // Only with the difference picker: the picture as it was handed out, for the comparison.
    std::unique_ptr<CQDMDiffPicker> _diffPicker;
    std::unique_ptr<CQDMImageBuffer> _reference;
    // The flags for the next frame with changes.
    DWORD _frameFlags = 0;
    // The visible area when the changes were collected last.
    CQDMRect _area;
    // In desktop coordinates. They wait until the list is empty.
    CQDMRegion_Win32 _changes;
    // The hidden windows of the last look. No provider reports when this list changes.
    CQDMWindows _excluded;
    CQDMRectList _rects;
};
