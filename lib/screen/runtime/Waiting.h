#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

#include "windef.h"

// Until the condition holds, or the time is over; INFINITE never is.
template <typename Condition>
bool QDMWaitFor(std::condition_variable& changed, std::unique_lock<std::mutex>& lock, DWORD milliseconds,
                const Condition& condition) {
    if (milliseconds != INFINITE) {
        return changed.wait_for(lock, std::chrono::milliseconds(milliseconds), condition);
    }
    changed.wait(lock, condition);
    return true;
}
