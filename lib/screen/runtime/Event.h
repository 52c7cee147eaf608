#pragma once

#include <condition_variable>
#include <mutex>

#include "screen/runtime/Results.h"

// A signal between threads. It stays set until it is reset. An automatic event resets itself when the first
// waiting thread has got it.
class CQDMEvent {
public:
    explicit CQDMEvent(bool isManual, bool isSet = false) : _isManual(isManual), _isSet(isSet) {}

    void Set();
    void Reset();
    // Returns QDMSuccess or QDMTimeout. INFINITE waits without a limit.
    DWORD Wait(DWORD milliseconds);

private:
    const bool _isManual;
    std::mutex _mutex;
    std::condition_variable _changed;
    bool _isSet;
};
