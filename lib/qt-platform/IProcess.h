#pragma once

#include <cstdint>

// A program that runs as a child of this process. An attached child is kept alive: when it stops it is
// started again, up to three times within ten seconds and then after a pause of five minutes.
//
// To end a child for good: switch keeping it alive off, let it end by itself or ask it to, wait for a bounded
// time, and kill what is left.
class IProcess {
public:
    enum class ProcessType : std::int32_t {
        Attached,
        // Started once and left alone.
        Detached,
    };

    virtual ~IProcess() = default;

    // Returns at once. With `reportDelay` the log tells when the child is not up after three seconds.
    virtual void startProcess(bool reportDelay) = 0;
    // Asks the child to end. One that is not prepared for it ends at once, with its work undone.
    virtual void terminateProcess() = 0;
    virtual void killProcess() = 0;
    // Switching it on starts a child that is not running.
    virtual void setKeepAlive(bool on) = 0;
    // Waits on the calling thread, never on the Qt thread. True when no attached child runs (any more).
    virtual bool waitForFinished(std::int32_t milliseconds) = 0;
};
