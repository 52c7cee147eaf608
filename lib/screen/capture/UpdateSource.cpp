#include "screen/capture/UpdateSource.h"

#include <utility>

std::unique_ptr<CQDMUpdateSource> CQDMUpdateSource::Create(const CQDMScreenGrabberFactory& grabbers,
                                                           QDMGrabber type, CQDMCaptureScope& scope,
                                                           IQDMScreenUpdateCollector& collector,
                                                           bool usesDiffPicker) {
    std::unique_ptr<CQDMUpdateSource> source(
        new CQDMUpdateSource(grabbers, type, scope, collector, usesDiffPicker));
    return source->createGrabber() ? std::move(source) : nullptr;
}

CQDMUpdateSource::CQDMUpdateSource(const CQDMScreenGrabberFactory& grabbers, QDMGrabber type,
                                   CQDMCaptureScope& scope, IQDMScreenUpdateCollector& collector,
                                   bool usesDiffPicker)
    : TQDMLogFacilityW("CQDMUpdateSource"),
      _grabbers(grabbers),
      _type(type),
      _scope(scope),
      _collector(collector),
      _usesDiffPicker(usesDiffPicker) {}

bool CQDMUpdateSource::createGrabber() {
    _diffPicker = nullptr;
    _grabber = _grabbers.Create(_type, _scope);
    if (!_grabber) {
        Log(QDMLogLevel::Debug, "Initialize error: Failed to create grabber!");
        return false;
    }
    if (_usesDiffPicker) _diffPicker = std::make_unique<CQDMDiffPicker>(*_grabber, _grabbers.GetStatistics());
    return createImage();
}

bool CQDMUpdateSource::createImage() {
    _frameFlags = (_frameFlags & ~DWORD{CQDMFrame::PaletteChanged}) | CQDMFrame::Recreated;
    _image = _grabber->CreateImageBuffer();
    if (!_image) {
        Log(QDMLogLevel::Debug, "Initialize error! Failed to create image buffer!");
        return false;
    }
    const auto& info = _image->GetImageInfo();
    if (_usesDiffPicker) _reference = std::make_unique<CQDMByteArrayImageBuffer>(info);
    Log(QDMLogLevel::Info, "Image buffers initialized successfully. Resolution: %ux%u (%u bits, %s)",
        info.width, info.height, info.bitsPerPixel, info.isTopDown ? "Top down" : "Bottom up");
    return true;
}

DWORD CQDMUpdateSource::GetNextFrame(CQDMFrame& frame) {
    frame.changes.Clear();
    frame.flags = 0;
    // Try again when the first pass only fetched the end of a list without changes.
    for (int pass = 0; pass < 2 && frame.changes.IsEmpty(); ++pass) {
        for (const auto step : {&CQDMUpdateSource::gatherUpdates, &CQDMUpdateSource::prepareGrabber}) {
            if (const auto result = (this->*step)(); result != QDMSuccess) return result;
        }
        if (const auto result = grabNext(frame); result != QDMSuccess) return result;
    }
    if (_diffPicker && frame.changes.IsEmpty() && !isWhole()) pickDifferences(frame);
    frame.image = _image;
    if (frame.changes.IsEmpty()) return QDMSuccess;
    for (int i = 0; _reference && i < frame.changes.changed.GetRectCount(); ++i) {
        _reference->CopyFrom(*_image, frame.changes.changed.GetRect(i));
    }
    updatePalette();
    frame.flags = std::exchange(_frameFlags, 0);
    if (!_rects.IsEmpty() || !_changes.IsEmpty()) frame.flags |= CQDMFrame::MorePending;
    return QDMSuccess;
}

void CQDMUpdateSource::updatePalette() {
    if (_frameFlags & CQDMFrame::PaletteChanged) {
        if (_image->SetPalette(QDMReadPalette(_scope.GetMonitor()))) {
            Log(QDMLogLevel::Info, "Palette change was detected.");
        } else {
            _frameFlags &= ~DWORD{CQDMFrame::PaletteChanged};
        }
    } else if (_frameFlags & CQDMFrame::Recreated && _image->GetImageInfo().IsPalettized()) {
        _frameFlags |= CQDMFrame::PaletteChanged;
    }
}

DWORD CQDMUpdateSource::gatherUpdates() {
    bool isWholeArea = isWhole();
    const auto update = _collector.TakeUpdates();
    if (update.flags & CQDMScreenUpdate::Failed) {
        Log(QDMLogLevel::Critical, "GetNextFrame provider frame has ERROR change flag");
        return QDMUnknownError;
    }
    if (_grabber && _grabber->OnScreenEvent(update.flags)) {
        _grabber = nullptr;
        isWholeArea = true;
    }
    _frameFlags |= QDMToFrameFlags(update.flags);
    _changes.Union(update.changes.GetTotalRegion());
    CQDMWindows excluded;
    const bool isChoiceNew = _scope.CollectExcludedWindows(excluded) && excluded != _excluded;
    if (isChoiceNew) _excluded = std::move(excluded);
    if (isChoiceNew || update.flags & CQDMScreenUpdate::RefreshAll) {
        _changes.Union(CQDMRegion_Win32(_scope.GetArea()));
    }
    if (_scope.GetArea() != _area) {
        // The shared windows have moved, so the list of old places is useless.
        _area = _scope.GetArea();
        _rects = {};
        _changes.Union(CQDMRegion_Win32(_area));
    }
    _scope.ClipRegion(_changes);
    if (isWholeArea) {
        // The whole area is fetched again, which includes all known changes.
        _rects = {};
        _changes.SetEmpty();
    } else if (_rects.IsEmpty()) {
        _rects = CQDMRectList(_changes);
        _changes.SetEmpty();
    }
    return QDMSuccess;
}

DWORD CQDMUpdateSource::prepareGrabber() {
    if (_grabber && _image) return QDMSuccess;
    const auto* const what = _grabber ? "image buffers" : "grabber";
    Log(QDMLogLevel::Debug, "GetNextFrame: The %s has to be reinitialized.", what);
    if (_grabber ? createImage() : createGrabber()) return QDMSuccess;
    Log(QDMLogLevel::Debug, "GetNextFrame Error! Failed to reinitialize the %s!", what);
    return QDMUnknownError;
}

DWORD CQDMUpdateSource::grabNext(CQDMFrame& frame) {
    const bool isWholeArea = isWhole();
    const auto* const selected = isWholeArea ? &_scope.GetArea() : _rects.Select();
    if (!selected) return QDMSuccess;
    const auto rect = _scope.ToScopeRect(*selected);
    switch (const auto result = _grabber->Grab(_image.get(), rect)) {
        case QDMGrabResult::Done:
            if (!isWholeArea) _rects.Remove(*selected);
            frame.changes.changed.Union(CQDMRegion_Win32(rect));
            return QDMSuccess;
        case QDMGrabResult::Failed:
        case QDMGrabResult::FailedForEver:
            return QDMSuccess;
        case QDMGrabResult::WrongSize:
            _image = nullptr;
            return QDMSuccess;
        case QDMGrabResult::WrongBuffer:
            Log(QDMLogLevel::Debug, "GetNextFrame Error! Incompatible buffer!");
            return QDMFailure;
        default:
            Log(QDMLogLevel::Warning, "Unexpected grab result! Grab result code: %d",
                static_cast<int>(result));
            return QDMFailure;
    }
}

void CQDMUpdateSource::pickDifferences(CQDMFrame& frame) {
    if (_diffPicker->Pick(*_image, *_reference, frame.changes.changed) != QDMGrabResult::WrongSize) return;
    _image = nullptr;
    frame.changes.Clear();
}
