#pragma once

#include <condition_variable>
#include <mutex>
#include <string>

#include "screen/runtime/Thread.h"
#include "windows.h"

class IQDMKbLayoutListener {
public:
    virtual ~IQDMKbLayoutListener() = default;
    // On a thread of the tracker's.
    virtual void OnLayoutChanged(const std::wstring& language, const std::wstring& layout) = 0;
};

// Looks twice a second whether the customer has changed the layout of the keyboard.
class CQDMKbLayoutChangeHandler final : private CQDMThread {
public:
    CQDMKbLayoutChangeHandler() : CQDMThread("KeyboardLayoutChangeHandler") {}
    ~CQDMKbLayoutChangeHandler() override { Stop(); }

    // The listener hears of the present one first.
    bool Start();
    void Stop();
    // Not owned. While nothing is tracked.
    void SetListener(IQDMKbLayoutListener* listener) { _listener = listener; }

private:
    void Run() override;

    IQDMKbLayoutListener* _listener = nullptr;
    std::mutex _mutex;
    std::condition_variable _change;
    bool _isStopping = false;
};
