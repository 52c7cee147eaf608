#pragma once

#include "component-test/AttendedComponent.h"
#include "component-test/UnattendedComponent.h"

// Steps that several test cases of the agent share.
namespace componenttest {

// Checks that the agent's processes run, write logs, and have connected to the servers and to this process.
void checkThatAgentHasStarted(UnattendedComponent& unattended);
// The two first sections of a test case: clean up the computer, and install an agent.
void prepareAndStart(UnattendedComponent& unattended);
// The servers are offline long enough for the agent to notice, and come back.
void sitOutOutage(UnattendedComponent& unattended);
// A technician opens a session and sees the computer's screen.
void startSession(UnattendedComponent& unattended, AttendedComponent& attended);
// The same checks, for a session that was already requested.
void checkThatSessionIsAccepted(AttendedComponent& attended);
void endSession();
// After an update: checks that the new processes run and have connected to the servers.
void checkThatAgentIsBack(UnattendedComponent& unattended);
// A restart ends all processes and then starts the Windows service again.
void restartComputer(helper::ApplicationType type);
void uninstall(UnattendedComponent& unattended);

} // namespace componenttest
