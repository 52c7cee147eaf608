#pragma once

#include <chrono>
#include <condition_variable>

#include "screen/providers/ScreenUpdateProvider.h"
#include "screen/runtime/ThreadHelper.h"

// Gathers what its source reports, on whatever thread, and passes it on from one of its own: much at once,
// when much comes.
class CQDMHookDrivenProvider : public CQDMScreenUpdateProvider, private CQDMThreadHelper {
protected:
    // To be called at the end of a constructor, and by every destructor after the source has ended.
    bool StartWorker(const char* name) { return StartThread(name); }
    void StopWorker() { StopThread(); }
    // Has the worker call OnInterval now and then.
    void SetInterval(std::chrono::milliseconds interval) { _interval = interval; }
    virtual void OnInterval() {}

    void AddRect(const CQDMRect& rect);
    void AddFlags(DWORD flags);

    // CQDMScreenUpdateProvider
    CQDMScreenUpdate CollectUpdate(const CQDMMonitor&) override;

private:
    // CQDMThreadHelper
    void Run() override;
    void RequestStop() override;

    CQDMScreenUpdate takePending();

    std::chrono::milliseconds _interval{};
    std::mutex _pendingMutex;
    std::condition_variable _changed;
    bool _isStopping = false;
    // Of the whole desktop.
    CQDMScreenUpdate _pending;
};
