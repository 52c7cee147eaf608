#pragma once

#include <memory>

#include "screen/runtime/Thread.h"

// A worker with an orderly beginning and end. Runs once at a time.
class CQDMThreadHelper {
public:
    // A subclass has to have stopped it by then.
    virtual ~CQDMThreadHelper() = default;

    // Waits until the thread is ready. False when it can't be, or runs already.
    bool StartThread(const char* name);
    // False when there was none.
    bool StopThread();

protected:
    // On the thread. False ends it at once.
    virtual bool OnThreadInit() { return true; }
    virtual void Run() = 0;
    // Makes Run return, soon. On the thread of whoever stops it.
    virtual void RequestStop() = 0;

private:
    std::unique_ptr<CQDMThread> _thread;
    std::promise<bool> _start;
};
