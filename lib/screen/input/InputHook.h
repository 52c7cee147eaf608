#pragma once

#include <cstdint>
#include <mutex>

#include "windows.h"

// The companion module that watches the customer's own mouse and keyboard. Without it, nobody knows when they
// were touched.
class CQDMTerminalInputHookHelper {
public:
    // `server` only identifies us.
    explicit CQDMTerminalInputHookHelper(void* server);
    ~CQDMTerminalInputHookHelper();
    CQDMTerminalInputHookHelper(const CQDMTerminalInputHookHelper&) = delete;
    CQDMTerminalInputHookHelper& operator=(const CQDMTerminalInputHookHelper&) = delete;

    // As GetTickCount64 was then; 0 without the module.
    std::uint64_t GetLastLocalTick() const;
    // Whether the customer is using mouse or keyboard, or was a moment ago: a technician waits.
    bool isInUse() const;
    void EnableLocalInput(bool isEnabled) const;

private:
    template <typename Function>
    Function find(const char* name) const;

    mutable std::mutex _mutex;
    const HMODULE _module;
    std::uint64_t (*const _getLastLocalTick)();
};
