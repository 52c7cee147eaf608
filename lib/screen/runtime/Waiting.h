#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

#include "windef.h"

// Waits until the condition is true or the time is over. INFINITE means no limit.
template <typename Condition>
bool QDMWaitFor(std::condition_variable& changed, std::unique_lock<std::mutex>& lock, DWORD milliseconds,
                const Condition& condition) {
    if (milliseconds != INFINITE) {
        return changed.wait_for(lock, std::chrono::milliseconds(milliseconds), condition);
    }
    changed.wait(lock, condition);
    return true;
}
