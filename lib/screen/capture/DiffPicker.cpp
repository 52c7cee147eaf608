#include "screen/capture/DiffPicker.h"

#include <cstring>

#include "screen/capture/ImageBuffer.h"
#include "screen/capture/ScreenStat.h"
#include "screen/display/Utility.h"

namespace {

constexpr LONG stripHeight = 8;

bool isEntireScreen(IQDMScreenGrabber& grabber) {
    return grabber.GetCaptureScope().GetKind() == CQDMCaptureScope::WindowScope ||
           CQDMUtility::IsDwmCompositionEnabled();
}

} // namespace

bool QDMTrimChangedRect(CQDMImageBuffer& current, CQDMImageBuffer& previous, const CQDMRect& rect,
                        CQDMRect& result) {
    const auto &info = current.GetImageInfo(), &previousInfo = previous.GetImageInfo();
    auto inside = rect;
    if (!inside.Intersect(info.GetRect()) || inside != rect || !info.HasFormatOf(previousInfo)) return false;

    const auto bytes = static_cast<std::size_t>(info.bitsPerPixel / 8);
    const auto differs = [&](LONG left, LONG right, LONG y) {
        return left < right && std::memcmp(current.GetData() + info.GetOffset(left, y),
                                           previous.GetData() + previousInfo.GetOffset(left, y),
                                           bytes * static_cast<std::size_t>(right - left)) != 0;
    };
    LONG top = rect.top, bottom = rect.bottom;
    while (top < bottom && !differs(rect.left, rect.right, top)) ++top;
    if (top == bottom) return false;
    while (!differs(rect.left, rect.right, bottom - 1)) --bottom;

    // Each row can only widen the range.
    LONG left = rect.right, right = rect.left;
    for (LONG y = top; y < bottom; ++y) {
        if (differs(rect.left, left, y)) {
            for (left = rect.left; !differs(left, left + 1, y);) ++left;
        }
        if (differs(right, rect.right, y)) {
            for (right = rect.right; !differs(right - 1, right, y);) --right;
        }
    }
    result = {left, top, right, bottom};
    return true;
}

CQDMDiffPicker::CQDMDiffPicker(IQDMScreenGrabber& grabber, CQDMScreenStat& statistics)
    : TQDMLogFacilityW("DiffPicker#00"),
      _grabber(grabber),
      _statistics(statistics),
      _isEntireScreen(isEntireScreen(grabber)) {
    Log(QDMLogLevel::Info,
        _isEntireScreen ? "Enabled entire screen diffpicker" : "Using line-by-line diffpicker");
}

QDMGrabResult CQDMDiffPicker::grab(CQDMImageBuffer& image, const CQDMRect& rect) {
    using Stat = CQDMScreenStat;
    const CQDMStatTimer timer(_statistics, Stat::DurationOfGrabsForDiffpicker);
    const auto result = _grabber.Grab(&image, rect);
    _statistics.Add(Stat::NumberOfPixelsGrabbedForDiffpicker, CQDMUtility::GetRectArea(rect));
    _statistics.Add(result == QDMGrabResult::Done ? Stat::NumberOfGrabsForDiffpicker
                                                  : Stat::NumberOfUnsuccessfulGrabsForDiffpicker,
                    1);
    return result;
}

QDMGrabResult CQDMDiffPicker::Pick(CQDMImageBuffer& image, CQDMImageBuffer& reference,
                                   CQDMRegion_Win32& changes) {
    using Stat = CQDMScreenStat;
    const CQDMStatTimer timer(_statistics, Stat::DurationOfDiffpickerOperation);
    _statistics.Add(Stat::NumberOfDiffpickerInvocation, 1);
    const auto area = image.GetImageInfo().GetRect();
    auto result = _isEntireScreen ? grab(image, area) : QDMGrabResult::Done;
    if (_area != area) _bands.Reset(_area = area);
    _bands.BeginRound();
    bool isAnything = false;
    while (result == QDMGrabResult::Done) {
        const auto band = _bands.NextBand();
        if (band.IsEmpty()) break;
        CQDMRect found;
        result = follow(image, reference, band, found);
        if (found.IsEmpty()) continue;
        isAnything = true;
        changes.Union(CQDMRegion_Win32(found));
        _statistics.Add(Stat::NumberOfPixelsDiffPickerFound, CQDMUtility::GetRectArea(found));
        _bands.MarkChanged(found);
        // Hand out the changes of each strip soon: fetching the screen line by line takes long.
        if (!_isEntireScreen) _bands.EndRound();
    }
    if (!isAnything) _statistics.Add(Stat::NumberOfNoDiffDiffpickerInvocation, 1);
    return result;
}

QDMGrabResult CQDMDiffPicker::compare(CQDMImageBuffer& image, CQDMImageBuffer& reference,
                                      const CQDMRect& strip, CQDMRect& found, bool& isDifferent) {
    isDifferent = false;
    if (!_isEntireScreen) {
        if (const auto result = grab(image, strip); result != QDMGrabResult::Done) return result;
    }
    CQDMRect difference;
    isDifferent = QDMTrimChangedRect(image, reference, strip, difference);
    if (isDifferent) found = found.IsEmpty() ? difference : CQDMRect::Union(found, difference, false);
    return QDMGrabResult::Done;
}

// Searches upwards and downwards until it finds lines without a change.
QDMGrabResult CQDMDiffPicker::follow(CQDMImageBuffer& image, CQDMImageBuffer& reference, const CQDMRect& band,
                                     CQDMRect& found) {
    bool isDifferent;
    auto result = compare(image, reference, band, found, isDifferent);
    if (!isDifferent) return result;
    const auto area = image.GetImageInfo().GetRect();
    for (const LONG step : {-stripHeight, stripHeight}) {
        const LONG start = step < 0 ? band.top - stripHeight : band.bottom;
        CQDMRect strip(area.left, start, area.right, start + stripHeight);
        for (auto visible = strip; visible.Intersect(area); visible = strip = strip.MovedBy(0, step)) {
            result = compare(image, reference, visible, found, isDifferent);
            if (result != QDMGrabResult::Done) return result;
            if (!isDifferent) break;
        }
    }
    return result;
}
