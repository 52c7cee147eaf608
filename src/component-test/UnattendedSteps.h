#pragma once

#include "component-test/AttendedComponent.h"
#include "component-test/UnattendedComponent.h"

// What several of the agent's test cases do.
namespace componenttest {

// Its processes run, log, and reach the servers and this one.
void checkThatAgentHasStarted(UnattendedComponent& unattended);
// The two sections that a test case begins with: a clean computer, and an agent on it.
void prepareAndStart(UnattendedComponent& unattended);
// The servers are away for longer than the agent takes to notice, and come back.
void sitOutOutage(UnattendedComponent& unattended);
// A technician opens a session and has the computer's screen.
void startSession(UnattendedComponent& unattended, AttendedComponent& attended);
// The same for one that has been asked for already.
void checkThatSessionIsAccepted(AttendedComponent& attended);
void endSession();
// After an update: its new processes are linked, and have gone to the servers.
void checkThatAgentIsBack(UnattendedComponent& unattended);
// A restart ends everything before it starts the service again.
void restartComputer(helper::ApplicationType type);
void uninstall(UnattendedComponent& unattended);

} // namespace componenttest
