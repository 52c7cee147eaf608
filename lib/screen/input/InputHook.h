#pragma once

#include <cstdint>
#include <mutex>

#include "windows.h"

// The input hook: a companion module that watches the customer's own mouse and keyboard. Without the module,
// their use is not noticed.
class CQDMTerminalInputHookHelper {
public:
    // The pointer only serves as an id.
    explicit CQDMTerminalInputHookHelper(void* server);
    ~CQDMTerminalInputHookHelper();
    CQDMTerminalInputHookHelper(const CQDMTerminalInputHookHelper&) = delete;
    CQDMTerminalInputHookHelper& operator=(const CQDMTerminalInputHookHelper&) = delete;

    // The time of the last touch, as GetTickCount64 counts it. 0 without the module.
    std::uint64_t GetLastLocalTick() const;
    // Whether the customer uses mouse or keyboard, or did so a moment ago. The technician's input then waits.
    bool isInUse() const;
    void EnableLocalInput(bool isEnabled) const;

private:
    template <typename Function>
    Function find(const char* name) const;

    mutable std::mutex _mutex;
    const HMODULE _module;
    std::uint64_t (*const _getLastLocalTick)();
};
