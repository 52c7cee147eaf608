#pragma once

#include <cstdint>

// A program that runs as a child of this process. An attached child can be kept alive: it is then started
// again when it ends, up to three times within ten seconds, and after that with a pause of five minutes.
//
// To end a child for good: switch keeping alive off, ask the child to end, wait for a limited time, and kill
// it if it still runs.
class IProcess {
public:
    enum class ProcessType : std::int32_t {
        Attached,
        // Started once. This process does not watch it.
        Detached,
    };

    virtual ~IProcess() = default;

    // Returns at once. With `reportDelay`, a log line tells when the child has not started after three
    // seconds.
    virtual void startProcess(bool reportDelay) = 0;
    // Asks the child to end. A child that does not handle the request ends at once and loses its work.
    virtual void terminateProcess() = 0;
    virtual void killProcess() = 0;
    // Switching this on starts a child that is not running.
    virtual void setKeepAlive(bool on) = 0;
    // Blocks the calling thread, which must not be the Qt thread. Returns true when no attached child runs.
    virtual bool waitForFinished(std::int32_t milliseconds) = 0;
};
