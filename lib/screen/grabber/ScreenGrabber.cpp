#include "screen/grabber/ScreenGrabber.h"

#include <utility>

#include "screen/capture/ImageBuffer.h"
#include "screen/capture/ScreenUpdate.h"
#include "screen/display/Utility.h"

CQDMScreenGrabber::CQDMScreenGrabber(std::unique_ptr<IQDMScreenGrabberImpl> implementation,
                                     CQDMScreenStat& statistics)
    : TQDMLogFacilityW("ScrGrabber"),
      _implementation(std::move(implementation)),
      _filter(_implementation->CreateScreenFilter()),
      _statistics(statistics) {}

bool CQDMScreenGrabber::OnScreenEvent(DWORD updateFlags) {
    if (_hasFailedForEver) return true;
    if (updateFlags & CQDMScreenUpdate::ScopeOutdated) {
        GetCaptureScope().Refresh();
        return true;
    }
    return _implementation->OnScreenEvent(updateFlags);
}

std::shared_ptr<CQDMImageBuffer> CQDMScreenGrabber::CreateImageBuffer() {
    GetCaptureScope().Refresh();
    return _implementation->CreateImageBuffer();
}

QDMGrabResult CQDMScreenGrabber::Grab(CQDMImageBuffer* image, const CQDMRect& rect) {
    if (!image) return QDMGrabResult::Failed;
    if (rect.IsEmpty()) return QDMGrabResult::Done;
    _statistics.Add(CQDMScreenStat::TotalNumberOfGrabs, 1);
    const auto result = grab(*image, rect);
    if (result == QDMGrabResult::Done) {
        _statistics.Add(CQDMScreenStat::TotalNumberOfPixelsGrabbed, CQDMUtility::GetRectArea(rect));
    } else {
        _statistics.Add(CQDMScreenStat::TotalNumberOfUnsuccessfulGrabs, 1);
    }
    return result;
}

QDMGrabResult CQDMScreenGrabber::grab(CQDMImageBuffer& image, const CQDMRect& rect) {
    if (_implementation->OnScreenEvent(0)) return QDMGrabResult::Failed;
    const auto& area = GetCaptureScope().GetArea();
    if (image.GetImageInfo().GetRect() != CQDMRect(0, 0, area.Width(), area.Height())) {
        return QDMGrabResult::WrongSize;
    }
    if (_filter) {
        if (const auto result = _filter->PrepareGrab(rect); result != QDMGrabResult::Done) return result;
    }
    QDMGrabResult result;
    {
        const CQDMStatTimer timer(_statistics, CQDMScreenStat::TotalDurationOfGrabs);
        result = image.AcceptGrab(*_implementation, rect);
    }
    if (_filter && result == QDMGrabResult::Done) result = _filter->ApplyFilter(rect);
    if (result == QDMGrabResult::FailedForEver && !std::exchange(_hasFailedForEver, true)) {
        Log(QDMLogLevel::Warning, "Grabber reported permanent error!");
    }
    return result;
}
