#pragma once

#include <chrono>

#include "system/ApplicationType.h"
#include "system/SessionProcesses.h"

namespace helper {

// A process that is started again whenever it ends. The pauses between its starts are 1, 2, 3, 5, 8 ...
// seconds. They begin anew after a start that has gone well.
class ComponentInfo {
public:
    using Clock = std::chrono::steady_clock;

    explicit ComponentInfo(ApplicationType type) : type(type) {}

    bool isRestartDue() const { return Clock::now() > _nextStart; }
    void delayNextStart();
    Clock::time_point nextStart() const { return _nextStart; }
    // A start has gone well when its process still runs after this time.
    std::chrono::seconds probation() const;
    void forgetStarts();
    // Doesn't count the last start, which never happened.
    void takeBackStart();
    // The process has ended as it should: the next pause is as long as the last one.
    void endedInOrder();

    const ApplicationType type;
    // Whether the process is connected to this one.
    bool isConnected = false;
    // Whether the last process was ever connected.
    bool hasBeenConnected = false;
    DWORD processId = common::wts::noProcess;
    // Whether the log says that it waits.
    bool isKnownToWait = false;

private:
    std::chrono::seconds delay() const;

    static constexpr auto longAgo = Clock::time_point::min();

    Clock::time_point _nextStart = longAgo;
    int _attempts = 1;
};

} // namespace helper
