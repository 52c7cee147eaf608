#pragma once

#include <condition_variable>
#include <mutex>
#include <string>

#include "screen/runtime/Thread.h"
#include "windows.h"

class IQDMKbLayoutListener {
public:
    virtual ~IQDMKbLayoutListener() = default;
    // Called on the tracker's thread.
    virtual void OnLayoutChanged(const std::wstring& language, const std::wstring& layout) = 0;
};

// The layout tracker. It checks twice a second whether the customer has changed the keyboard layout.
class CQDMKbLayoutChangeHandler final : private CQDMThread {
public:
    CQDMKbLayoutChangeHandler() : CQDMThread("KeyboardLayoutChangeHandler") {}
    ~CQDMKbLayoutChangeHandler() override { Stop(); }

    // The listener first gets the present layout.
    bool Start();
    void Stop();
    // The caller keeps the listener. Call this only while nothing is tracked.
    void SetListener(IQDMKbLayoutListener* listener) { _listener = listener; }

private:
    void Run() override;

    IQDMKbLayoutListener* _listener = nullptr;
    std::mutex _mutex;
    std::condition_variable _change;
    bool _isStopping = false;
};
