#pragma once

#include <condition_variable>
#include <mutex>

#include "screen/runtime/Results.h"

// Something that one thread tells others. It stays told until it is reset; an automatic one is told to the
// first who waits for it.
class CQDMEvent {
public:
    explicit CQDMEvent(bool isManual, bool isSet = false) : _isManual(isManual), _isSet(isSet) {}

    void Set();
    void Reset();
    // QDMSuccess, or QDMTimeout. INFINITE waits without end.
    DWORD Wait(DWORD milliseconds);

private:
    const bool _isManual;
    std::mutex _mutex;
    std::condition_variable _changed;
    bool _isSet;
};
