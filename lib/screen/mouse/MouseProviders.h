#pragma once

#include <condition_variable>

#include "screen/mouse/MouseUpdateProvider.h"
#include "screen/runtime/Thread.h"

// Checks the pointer at intervals.
class CQDMMousePollProvider : public CQDMMouseUpdateProvider {
protected:
    CQDMMousePollProvider(const char* threadName, std::chrono::milliseconds interval);

    // Every constructor must call this last. Every destructor must call Stop first.
    void Start() { _thread.Start(); }
    void Stop();
    // Reports a change to the listeners.
    virtual void Look() = 0;

private:
    void run();

    const std::chrono::milliseconds _interval;
    std::mutex _mutex;
    std::condition_variable _changed;
    bool _isStopping = false;
    CQDMThread _thread;
};

class CQDMMouseShapeProvider final : public CQDMMousePollProvider {
public:
    CQDMMouseShapeProvider();
    ~CQDMMouseShapeProvider() override { Stop(); }

private:
    void Look() override;

    CQDMCursor _cursor;
};

class CQDMMouseMovePollProvider final : public CQDMMousePollProvider {
public:
    CQDMMouseMovePollProvider();
    ~CQDMMouseMovePollProvider() override { Stop(); }

private:
    void Look() override;

    POINT _position = QDMGetCursorPosition();
};
