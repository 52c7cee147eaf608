#include "screen/capture/Screen.h"

#include <cstdio>
#include <utility>

#include "libloaderapi.h"
#include "screen/display/Desktop.h"
#include "text/Text.h"
#include "winbase.h"

namespace {

constexpr DWORD defaultProviders = QDMHookProvider | QDMDiffPicker;
constexpr DWORD logPatienceMs = 750;
constexpr int libraryVersion[] = {3, 10, 1, 617};

std::string facilityOf(int instanceNumber) {
    char text[32];
    std::snprintf(text, sizeof text, "RV Instance#%.2d", instanceNumber);
    return text;
}

std::string ownModuleName() {
    wchar_t path[MAX_PATH]{};
    if (GetModuleFileNameW(nullptr, path, MAX_PATH) == 0) return {};
    const auto name = text::toUtf8(path);
    return name.substr(name.find_last_of("\\/") + 1);
}

std::string describe(const CQDMCaptureScope& scope) {
    switch (scope.GetKind()) {
        case CQDMCaptureScope::MonitorScope:
            return text::toUtf8(scope.GetMonitor().deviceName);
        case CQDMCaptureScope::WindowScope:
            return "Windows Area";
        default:
            return "Rect Area";
    }
}

} // namespace

CQDMScreen::CQDMScreen(IQDMScreenOwner& owner, int instanceNumber,
                       QDMSupportProcessArguments supportArguments)
    : TQDMLogFacilityW(facilityOf(instanceNumber)),
      _owner(owner),
      _instanceNumber(instanceNumber),
      _moduleName(ownModuleName()),
      _grabbers(_statistics, std::move(supportArguments)) {
    if (_moduleName.empty()) Log(QDMLogLevel::Error, "Error! Module file name is NULL in CQDMScreen().");
    const auto& [major, minor, build, revision] = libraryVersion;
    Log(QDMLogLevel::Info, "Created new screen server instance. Screen server library version: %d.%d.%d.%d.",
        major, minor, build, revision);
}

CQDMScreen::~CQDMScreen() {
    if (IsRunning() && Stop() != QDMSuccess) {
        Log(QDMLogLevel::Error, "Failed to Stop() during destruction.");
    }
    _owner.RemoveScreen(*this);
    Log(QDMLogLevel::Info, "Destructed successfully.");
    if (const auto logger = QDMGetLogger()) logger->WaitIdle(logPatienceMs);
}

DWORD CQDMScreen::Start(DWORD& providers, QDMGrabber grabber) {
    Log(QDMLogLevel::Info, "Attempt to start. (in %s)", _moduleName.c_str());
    const std::lock_guard startLock(_startMutex);
    if (IsRunning()) {
        Log(QDMLogLevel::Warning,
            "Instance is already running. This start attempt was a re-ignition. (in %s)",
            _moduleName.c_str());
        return QDMAlreadyInitialized;
    }
    if (grabber == QDMGrabber::MegaGrabber) providers &= ~DWORD{QDMHookProvider};
    {
        const std::lock_guard frameLock(_frameMutex);
        _capture.reset(new Capture{CQDMScreenUpdateCollector(_statistics), grabber, nullptr, nullptr, false});
        _capture->subscription = _owner.GetProviderManager().CreateSubscription(
            _capture->collector, _scope.GetMonitor(), providers);
        if (_capture->subscription->GetSubscribedMask() != 0) {
            SetThreadExecutionState(ES_SYSTEM_REQUIRED | ES_DISPLAY_REQUIRED);
        }
    }
    const CQDMRWLockGuard runLock(_runLock, CQDMRWLockGuard::Exclusive);
    _isRunning = true;
    Log(QDMLogLevel::Info, "Started successfully (in %s).", _moduleName.c_str());
    return QDMSuccess;
}

DWORD CQDMScreen::Stop() {
    const std::lock_guard startLock(_startMutex);
    if (!IsRunning()) {
        Log(QDMLogLevel::Debug,
            "Attempt to stop, but the instance is not running at the moment. This probably was an unneeded "
            "call for Stop (from process %s)",
            _moduleName.c_str());
        return QDMFailure;
    }
    Log(QDMLogLevel::Info, "Attempt to stop. (in %s)", _moduleName.c_str());
    {
        const CQDMRWLockGuard runLock(_runLock, CQDMRWLockGuard::Exclusive);
        _isRunning = false;
    }
    const std::lock_guard frameLock(_frameMutex);
    _capture = nullptr;
    Log(QDMLogLevel::Info, "Stopped successfully (in %s).", _moduleName.c_str());
    return QDMSuccess;
}

bool CQDMScreen::IsRunning() {
    const CQDMRWLockGuard runLock(_runLock, CQDMRWLockGuard::Shared);
    return _isRunning;
}

DWORD CQDMScreen::GetSubscribedProviders() {
    const std::lock_guard frameLock(_frameMutex);
    return _capture ? _capture->subscription->GetSubscribedMask() : 0;
}

DWORD CQDMScreen::GetNextFrame(CQDMFrame& frame) {
    const std::lock_guard frameLock(_frameMutex);
    if (_isFrameOut) return QDMFailure;
    if (!IsRunning()) return QDMNotRunning;
    const CQDMInputDesktopScope desktop;
    if (!desktop.IsThere() && !std::exchange(_isDesktopFailureReported, true)) {
        Log(QDMLogLevel::Error, "GetNextFrame failed to switch to the Input Desktop.");
    }
    return nextFrame(frame);
}

DWORD CQDMScreen::nextFrame(CQDMFrame& frame) {
    auto& capture = *_capture;
    if ((!capture.source || capture.isSourceOutdated) && !buildSource()) {
        Log(QDMLogLevel::Error, "GetNextFrame failed to setup update source (the grabber)!");
        return QDMNoGrabber;
    }
    _owner.GetProviderManager().NotifyScreenProviders(capture.collector, _scope.GetMonitor());
    const auto result = capture.source->GetNextFrame(frame);
    if (result != QDMSuccess && result != QDMRebuild) return result;
    if (result == QDMRebuild) {
        capture.source = nullptr;
        frame = {};
    }
    _isFrameOut = true;
    return QDMSuccess;
}

bool CQDMScreen::buildSource() {
    const auto area = _scope.Refresh();
    Log(QDMLogLevel::Info, "Init (full) on %s - resolution: %dx%d (in %s)", describe(_scope).c_str(),
        area.Width(), area.Height(), _moduleName.c_str());
    auto& capture = *_capture;
    auto& subscription = capture.subscription;
    subscription->Resubscribe(_scope.GetMonitor());
    if (subscription->GetSubscribedMask() != subscription->GetRequestedMask()) {
        Log(QDMLogLevel::Warning,
            "Could not start all requested providers! (Requested: %u -:- Subscribed: %u) Restarting with "
            "default providers.",
            subscription->GetRequestedMask(), subscription->GetSubscribedMask());
        subscription = nullptr;
        subscription = _owner.GetProviderManager().CreateSubscription(capture.collector, _scope.GetMonitor(),
                                                                      defaultProviders);
    }
    const bool isPlainMonitor = _scope.GetKind() == CQDMCaptureScope::MonitorScope && !_scope.UsesWindows();
    if (isPlainMonitor && subscription->GetSubscribedMask() & QDMMirrorDriverProvider) {
        capture.source = std::make_unique<CQDMDirectUpdateSource>(capture.collector, _scope);
    } else {
        capture.source = CQDMUpdateSource::Create(_grabbers, capture.grabber, _scope, capture.collector,
                                                  subscription->GetRequestedMask() & QDMDiffPicker);
    }
    capture.isSourceOutdated = false;
    if (!capture.source) Log(QDMLogLevel::Error, "Update source construction failed!");
    return capture.source != nullptr;
}

DWORD CQDMScreen::ReleaseFrame() {
    const std::lock_guard frameLock(_frameMutex);
    if (!std::exchange(_isFrameOut, false)) return QDMFailure;
    return _capture && _capture->source ? _capture->source->ReleaseFrame() : QDMSuccess;
}

DWORD CQDMScreen::SetCaptureScope(const CQDMCaptureScope& scope) {
    const std::lock_guard frameLock(_frameMutex);
    if (_isFrameOut) return QDMFailure;
    if (scope == _scope) return QDMSuccess;
    if (scope.GetArea().IsEmpty() && scope.GetWindows().empty()) {
        Log(QDMLogLevel::Error, "Attempted to set invalid capture scope!");
        return QDMUnknownError;
    }
    if (_capture) _capture->isSourceOutdated = true;
    _scope = scope;
    return QDMSuccess;
}

CQDMCaptureScope CQDMScreen::GetCaptureScope() {
    const std::lock_guard frameLock(_frameMutex);
    return _scope;
}
