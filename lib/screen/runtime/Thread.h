#pragma once

#include <future>
#include <thread>

#include "screen/runtime/Results.h"

// A named thread of the library. It runs the given function, or what a subclass puts in its place.
class CQDMThread {
public:
    using Function = void (*)(void* userData);

    // The name is a literal.
    explicit CQDMThread(const char* name, Function function = nullptr, void* userData = nullptr)
        : _name(name), _function(function), _userData(userData) {}
    // Waits for its end, which somebody has to bring about.
    virtual ~CQDMThread();
    CQDMThread(const CQDMThread&) = delete;
    CQDMThread& operator=(const CQDMThread&) = delete;

    // Once, or again when it has ended.
    bool Start();
    // QDMSuccess when it has ended, else QDMTimeout.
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
