#pragma once

#include <chrono>
#include <condition_variable>

#include "screen/providers/ScreenUpdateProvider.h"
#include "screen/runtime/ThreadHelper.h"

// Collects the reports of its source from any thread, and sends them from a thread of its own. Many reports
// become one update.
class CQDMHookDrivenProvider : public CQDMScreenUpdateProvider, private CQDMThreadHelper {
protected:
    // Call this at the end of every constructor. Every destructor must stop the worker after its source has
    // ended.
    bool StartWorker(const char* name) { return StartThread(name); }
    void StopWorker() { StopThread(); }
    // The worker calls OnInterval at this interval.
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
    // The changes of the whole desktop.
    CQDMScreenUpdate _pending;
};
