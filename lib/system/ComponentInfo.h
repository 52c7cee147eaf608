#pragma once

#include <chrono>

#include "system/ApplicationType.h"
#include "system/SessionProcesses.h"

namespace helper {

// One process that is kept running, and when it may be started next: 1, 2, 3, 5, 8 ... seconds after its last
// start. The row begins anew with a start that has gone well.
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
    // The one that has just been counted never came about.
    void takeBackStart();
    // Its process did its work, and came to an end that was meant: the next pause is no longer than the last.
    void endedInOrder();

    const ApplicationType type;
    // Whether it is linked to us.
    bool isConnected = false;
    // Whether its last process ever was.
    bool hasBeenConnected = false;
    DWORD processId = common::wts::noProcess;
    // Whether the log says so.
    bool isKnownToWait = false;

private:
    std::chrono::seconds delay() const;

    static constexpr auto longAgo = Clock::time_point::min();

    Clock::time_point _nextStart = longAgo;
    int _attempts = 1;
};

} // namespace helper
