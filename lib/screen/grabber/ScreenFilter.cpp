#include "screen/grabber/ScreenFilter.h"

#include <utility>

#include "screen/display/Utility.h"

namespace {

// The module watches hidden windows in all threads, or chosen windows in the given ones.
enum Mode : DWORD { HiddenWindows = 1, ChosenWindows = 2 };

// After this time the picture is made even if a window keeps moving. The grabbers hide it anyway.
constexpr auto longestWait = std::chrono::milliseconds(250);

} // namespace

std::unique_ptr<IQDMScreenFilter> CQDMScreenFilterImpl::Create(const CQDMCaptureScope& scope) {
    if (!scope.UsesWindows() || CQDMUtility::IsDwmCompositionEnabled()) return nullptr;
    std::unique_ptr<CQDMScreenFilterImpl> filter(new CQDMScreenFilterImpl(scope));
    return filter->loadModule() && filter->StartThread("FilteredWndsThread") ? std::move(filter) : nullptr;
}

CQDMScreenFilterImpl::CQDMScreenFilterImpl(const CQDMCaptureScope& scope)
    : TQDMLogFacilityW("ScreenFilterImpl"), _scope(scope) {}

CQDMScreenFilterImpl::~CQDMScreenFilterImpl() {
    StopThread();
    if (!_module.Unload()) {
        Log(QDMLogLevel::Error, "Unable to unload the filter hook! Error message: %s",
            QDMGetLastErrorText().c_str());
    }
}

bool CQDMScreenFilterImpl::loadModule() {
    const bool isLoaded = _module.Load("QDMFilterHook64.dll");
    const auto* const path = _module.GetPath().c_str();
    if (!isLoaded) {
        *path ? Log(QDMLogLevel::Error, "Failed to load %s. Error: %s!", path, QDMGetLastErrorText().c_str())
              : Log(QDMLogLevel::Error, "Dll duplication returned with empty file name!");
        return false;
    }
    Log(QDMLogLevel::Debug, "Filter hook dll successfully loaded %s.", path);
    _init = _module.Find<decltype(_init)>("Init");
    _cleanUp = _module.Find<decltype(_cleanUp)>("CleanUp");
    _isCaptureSafeDll = _module.Find<decltype(_isCaptureSafeDll)>("IsCaptureSafeDll");
    if (_init && _cleanUp && _isCaptureSafeDll) return true;
    Log(QDMLogLevel::Error, "Failed getting process address from %s dll, Error: %s. !", path,
        QDMGetLastErrorText().c_str());
    return false;
}

// A hook belongs to the thread that has installed it.
bool CQDMScreenFilterImpl::OnThreadInit() {
    _init(_scope.GetKind() == CQDMCaptureScope::WindowScope ? ChosenWindows : HiddenWindows, &_threads);
    return true;
}

void CQDMScreenFilterImpl::Run() {
    _stop.Wait(INFINITE);
    _cleanUp();
}

bool CQDMScreenFilterImpl::watchNewThreads() {
    if (!_scope.HasExclusions()) return true;
    CQDMWindows windows;
    if (!_scope.CollectExcludedWindows(windows)) {
        Log(QDMLogLevel::Error, "Error while getting filtered windows!");
        return false;
    }
    if (windows == _windows) return true;
    Threads added;
    for (const auto& window : windows) {
        DWORD process = 0;
        const DWORD thread = GetWindowThreadProcessId(window.GetHandle(), &process);
        if (thread != 0 && _threads.insert(thread).second) added.insert(thread);
    }
    _windows = std::move(windows);
    if (!added.empty()) _init(HiddenWindows, &added);
    return true;
}

bool CQDMScreenFilterImpl::isCaptureSafe() {
    if (_isCaptureSafeDll()) {
        _unsafeSince.reset();
        return true;
    }
    const auto now = Clock::now();
    if (!_unsafeSince) _unsafeSince = now;
    return now - *_unsafeSince >= longestWait;
}

QDMGrabResult CQDMScreenFilterImpl::PrepareGrab(const CQDMRect&) {
    return watchNewThreads() && isCaptureSafe() ? QDMGrabResult::Done : QDMGrabResult::Failed;
}

QDMGrabResult CQDMScreenFilterImpl::ApplyFilter(const CQDMRect&) {
    return isCaptureSafe() ? QDMGrabResult::Done : QDMGrabResult::Failed;
}
