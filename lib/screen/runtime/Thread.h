#pragma once

#include <future>
#include <thread>

#include "screen/runtime/Results.h"

// A named thread of the library. It runs the given function, or the one of a subclass.
class CQDMThread {
public:
    using Function = void (*)(void* userData);

    // The name must be a literal.
    explicit CQDMThread(const char* name, Function function = nullptr, void* userData = nullptr)
        : _name(name), _function(function), _userData(userData) {}
    // Waits for the end of the thread. It must already have been asked to end.
    virtual ~CQDMThread();
    CQDMThread(const CQDMThread&) = delete;
    CQDMThread& operator=(const CQDMThread&) = delete;

    // Can be called again after the thread has ended.
    bool Start();
    // Returns QDMSuccess when the thread has ended, else QDMTimeout.
    DWORD Wait(DWORD milliseconds) const;

protected:
    virtual void Run() { _function(_userData); }

private:
    const char* const _name;
    const Function _function;
    void* const _userData;
    std::thread _thread;
    std::shared_future<void> _end;
};
