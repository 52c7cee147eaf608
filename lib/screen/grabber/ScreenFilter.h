#pragma once

#include <chrono>
#include <optional>
#include <set>

#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/providers/CopiedModule.h"
#include "screen/runtime/Event.h"
#include "screen/runtime/Log.h"
#include "screen/runtime/ThreadHelper.h"

// While the system does not draw each window apart, a module watches those that are not to be seen. A picture
// for which one of them does not lie still is made again.
class CQDMScreenFilterImpl final : public IQDMScreenFilter,
                                   private CQDMThreadHelper,
                                   private TQDMLogFacilityW<CQDMScreenFilterImpl> {
public:
    // Null when there is nothing to watch, or nobody who does. The scope has to outlive it.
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
    // Soon true again, whatever the windows do.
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
