/*
 * Checks how an agent treats a request for a session while another one runs: a normal request is
 * refused with an error, a forced one replaces the running session. The sections form one story
 * over several passes of the function, so their order matters: start the agent, open a session,
 * try both kinds of second start, end the session, uninstall. Commands go to the agent as if from
 * the servers, and the results are read from the unattended and attended components.
 */
#include "component-test/ComponentTest.h"
#include "component-test/ComponentTestHelper.h"
#include "component-test/Steps.h"
#include "component-test/TestCases.h"
#include "component-test/UnattendedSteps.h"

namespace componenttest {

using ComponentTestHelper::checkWithTimeout;

// clang-format off
void unattendedRegressionTest() {
    auto& componentTest = ComponentTest::instance();
    auto& unattended = componentTest.getUnattended();
    auto& attended = componentTest.getAttended();

    SECTION("Prepare ComponentTest for test run") {
        componentTest.prepareTest(helper::ApplicationType::Unattended);
    }
    SECTION("Unattended can be started and log files exists") {
        unattended.start();
        checkThatAgentHasStarted(unattended);
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->areAllPermissionsGranted(); }));
    }
    SECTION("Unattended session can be started with Normal and Forced mode when another session is running") {
        SECTION("Backend sends a request download applet request, a session is created") {
            startSession(unattended, attended);
        }
        SECTION("Initiate a second session start when another session is running and check the return error on the backend side because of rejected session start") {
            CHECK(unattended.sendStartSession());
            // The send above only says that the message went out; the refusal arrives later as an
            // event of the servers. Reading the flag also clears it, so this error can't satisfy a
            // later check.
            CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->checkIfUnattendedErrorOccurredAndResetIt(); }));
        }
        SECTION("Initiate a second session with forced start and check that the first session is stopped and the new one is started.") {
            attended.resetState(false);
            // Goes out with Forced as "1" instead of "0".
            CHECK(unattended.sendStartSession(true));
            attended.resetIpcState();
            CHECK(checkWithTimeout([attended{ &attended }] { return attended->serviceStarted(); }, std::chrono::seconds{ 20 }));
            CHECK(checkWithTimeout([attended{ &attended }] { return attended->sessionAccepted(); }));
            CHECK(checkWithTimeout([attended{ &attended }] { return attended->uiStarted(); }));
            CHECK(checkWithTimeout( [componentTest{ &componentTest }] { return componentTest->getAttended().isIpcConnected(); }, std::chrono::seconds{ 20 }));
            attended.putInPickedUpState();
            CHECK(checkWithTimeout([attended{ &attended }] { return attended->pongReceived(); }));
        }
        SECTION("New fast UA session can be ended gracefully") {
            endSession();
        }
    }
    SECTION("Unattended can be uninstalled and stopped") {
        uninstall(unattended);
        // Waits until both processes are gone, which is stricter than !isIpcConnected().
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isIpcDisconnected(); }));
        ComponentTestHelper::compareSentAndReceivedLogs();
    }
}
// clang-format on

} // namespace componenttest
