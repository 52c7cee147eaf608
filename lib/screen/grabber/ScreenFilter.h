#pragma once

#include <chrono>
#include <optional>
#include <set>

#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/providers/CopiedModule.h"
#include "screen/runtime/Event.h"
#include "screen/runtime/Log.h"
#include "screen/runtime/ThreadHelper.h"

// The screen filter, which watches the hidden windows with a companion module, on systems that don't compose
// the screen from single windows. If one of them moves during a grab, the picture is made again.
class CQDMScreenFilterImpl final : public IQDMScreenFilter,
                                   private CQDMThreadHelper,
                                   private TQDMLogFacilityW<CQDMScreenFilterImpl> {
public:
    // Returns null when there is nothing to watch, or no module. The scope must outlive the result.
    static std::unique_ptr<IQDMScreenFilter> Create(const CQDMCaptureScope& scope);
    ~CQDMScreenFilterImpl() override;

    // IQDMScreenFilter
    QDMGrabResult PrepareGrab(const CQDMRect& rect) override;
    QDMGrabResult ApplyFilter(const CQDMRect& rect) override;

private:
    using Clock = std::chrono::steady_clock;
    using Threads = std::set<DWORD>;

    explicit CQDMScreenFilterImpl(const CQDMCaptureScope& scope);

    // CQDMThreadHelper
    bool OnThreadInit() override;
    void Run() override;
    void RequestStop() override { _stop.Set(); }

    bool loadModule();
    bool watchNewThreads();
    // Waits a short time until no hidden window moves.
    bool isCaptureSafe();

    const CQDMCaptureScope& _scope;
    CQDMCopiedModule _module;
    void (*_init)(DWORD mode, const Threads* threads) = nullptr;
    void (*_cleanUp)() = nullptr;
    bool (*_isCaptureSafeDll)() = nullptr;
    CQDMEvent _stop{true};

    CQDMWindows _windows;
    Threads _threads;
    std::optional<Clock::time_point> _unsafeSince;
};
