#include "screen/capture/ScreenStat.h"

namespace {

constexpr const wchar_t* names[] = {
    L"TotalNumberOfPixelsGrabbed",
    L"TotalNumberOfGrabs",
    L"TotalDurationOfGrabs",
    L"TotalNumberOfUnsuccessfulGrabs",
    L"NumberOfPixelsInRawUpdates",
    L"NumberOfRawUpdates",
    L"NumberOfPixelsGrabbedForDiffpicker",
    L"NumberOfGrabsForDiffpicker",
    L"DurationOfGrabsForDiffpicker",
    L"NumberOfUnsuccessfulGrabsForDiffpicker",
    L"NumberOfPixelsDiffPickerFound",
    L"DurationOfDiffpickerOperation",
    L"NumberOfDiffpickerInvocation",
    L"NumberOfNoDiffDiffpickerInvocation",
};
static_assert(std::size(names) == CQDMScreenStat::CounterCount);

} // namespace

void CQDMScreenStat::Enable() {
    _isEnabled = true;
    for (auto& counter : _counters) counter = 0;
}

std::map<std::wstring, std::uint64_t> CQDMScreenStat::GetAndReset() {
    std::map<std::wstring, std::uint64_t> values;
    for (std::size_t i = 0; i < CounterCount; ++i) values[names[i]] = _counters[i].exchange(0);
    return values;
}

CQDMStatTimer::~CQDMStatTimer() {
    if (!_isStarted || !_statistics.IsEnabled()) return;
    const auto duration = std::chrono::steady_clock::now() - _start;
    _statistics.Add(_counter, static_cast<std::uint64_t>(
                                  std::chrono::duration_cast<std::chrono::microseconds>(duration).count()));
}
