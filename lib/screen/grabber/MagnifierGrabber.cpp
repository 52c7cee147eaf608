#include "screen/grabber/MagnifierGrabber.h"

#include <atomic>
#include <mutex>

#include "screen/capture/ScreenUpdate.h"
#include "screen/display/Utility.h"

namespace {

// Only one magnifier can work in this process at a time.
std::mutex magnifierMutex;
std::atomic<bool> isUnusable = false;

// How often the grab is repeated when windows open at that moment.
constexpr int tries = 3;

} // namespace

std::unique_ptr<IQDMScreenGrabberImpl> CQDMScreenGrabberMagnifierIPC::Create(
    CQDMCaptureScope& scope, const QDMSupportProcessArguments& arguments) {
    CQDMWindows excluded;
    if (isUnusable || !CQDMUtility::IsDwmCompositionEnabled() || !scope.CollectExcludedWindows(excluded))
        return nullptr;
    const std::lock_guard lock(magnifierMutex);
    std::unique_ptr<CQDMScreenGrabberMagnifierIPC> grabber(new CQDMScreenGrabberMagnifierIPC(scope));
    grabber->_support = CQDMMagnifierWithSupportProc::Create(scope.GetArea(), excluded, arguments);
    if (grabber->_support) {
        grabber->Log(QDMLogLevel::Debug, "Screen grabber with support was successfully created.");
        return grabber;
    }
    grabber->Log(QDMLogLevel::Error, "Failed to create a new screen grabber instance with support window!");
    return nullptr;
}

CQDMScreenGrabberMagnifierIPC::CQDMScreenGrabberMagnifierIPC(CQDMCaptureScope& scope)
    : TQDMLogFacilityW("ScrGrabberWithSupportAndIPC"), _scope(scope) {}

CQDMScreenGrabberMagnifierIPC::~CQDMScreenGrabberMagnifierIPC() {
    if (!_support) return;
    const std::lock_guard lock(magnifierMutex);
    _support = nullptr;
    Log(QDMLogLevel::Debug, "Screen grabber with support was successfully deleted.");
}

bool CQDMScreenGrabberMagnifierIPC::PrepareFilter(const CQDMWindows& windows) {
    const std::lock_guard lock(magnifierMutex);
    if (_support && _support->SetFilter(windows)) return true;
    Log(QDMLogLevel::Debug, "Stop the support process because preparing screen filter failed.");
    _support = nullptr;
    return false;
}

QDMGrabResult CQDMScreenGrabberMagnifierIPC::GrabToIpcBuffer(CQDMIpcImageBuffer& image,
                                                             const CQDMRect& rect) {
    const std::lock_guard lock(magnifierMutex);
    if (!_support) {
        Log(QDMLogLevel::Error, "The support process is not running!");
        return QDMGrabResult::FailedForEver;
    }
    const auto result = _support->Capture(image, rect);
    if (result == QDMGrabResult::FailedForEver) isUnusable = true;
    if (result == QDMGrabResult::Failed) {
        Log(QDMLogLevel::Debug, "Stop the support process because the screen capture failed.");
        _support = nullptr;
    }
    return result;
}

bool CQDMScreenGrabberMagnifierIPC::OnScreenEvent(DWORD updateFlags) {
    if (updateFlags & CQDMScreenUpdate::CompositionChanged) {
        Log(QDMLogLevel::Info, "Desktop Window Manager (DWM) state change was detected.");
        return true;
    }
    return !_support;
}

std::unique_ptr<IQDMScreenFilter> CQDMScreenGrabberMagnifierIPC::CreateScreenFilter() {
    return _scope.UsesWindows() ? std::make_unique<CQDMScreenFilterMagnifierImpl>(*this) : nullptr;
}

std::shared_ptr<CQDMImageBuffer> CQDMScreenGrabberMagnifierIPC::CreateImageBuffer() {
    const auto& area = _scope.GetArea();
    return CQDMIpcImageBuffer::Create(CQDMImageInfo::Make(static_cast<std::uint32_t>(area.Width()),
                                                          static_cast<std::uint32_t>(area.Height()),
                                                          _scope.GetMonitor().bitsPerPixel, true));
}

QDMGrabResult CQDMScreenFilterMagnifierImpl::PrepareGrab(const CQDMRect&) {
    const auto& scope = _grabber.GetCaptureScope();
    CQDMWindows windows;
    if (!scope.CollectExcludedWindows(windows)) return QDMGrabResult::Failed;
    for (int i = 0; i < tries; ++i) {
        if (!_grabber.PrepareFilter(windows)) {
            Log(QDMLogLevel::Warning, "Filter preparing failed!");
            return QDMGrabResult::Failed;
        }
        // The support process hides the windows that it was told. Repeat the grab when there are more by now.
        CQDMWindows current;
        if (!scope.CollectExcludedWindows(current)) return QDMGrabResult::Failed;
        if (std::includes(windows.begin(), windows.end(), current.begin(), current.end())) {
            return QDMGrabResult::Done;
        }
        windows = std::move(current);
    }
    return QDMGrabResult::Failed;
}
