#pragma once

#include <memory>

#include "screen/runtime/Thread.h"

// A worker thread with an initialisation and a stop request. Only one runs at a time.
class CQDMThreadHelper {
public:
    // Subclasses must stop the thread in their destructor.
    virtual ~CQDMThreadHelper() = default;

    // Waits until the thread is ready. Returns false when the initialisation fails, or when a thread already
    // runs.
    bool StartThread(const char* name);
    // Returns false when no thread runs.
    bool StopThread();

protected:
    // Called on the thread. If it returns false, the thread ends at once.
    virtual bool OnThreadInit() { return true; }
    virtual void Run() = 0;
    // Must make Run return soon. Called on the thread that calls StopThread.
    virtual void RequestStop() = 0;

private:
    std::unique_ptr<CQDMThread> _thread;
    std::promise<bool> _start;
};
