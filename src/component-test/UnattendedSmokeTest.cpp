/*
 * Leads one agent through its whole life: start, update, session, an update during a session,
 * credentials, reboot and uninstall. Each section continues from the state that the earlier passes
 * left, so moving or removing one changes what the later ones start with. A step usually sends a
 * command through the unattended component and then waits with a timeout for a query to show the
 * effect, because the reports arrive on other threads.
 */
#include "component-test/ComponentTest.h"
#include "component-test/ComponentTestHelper.h"
#include "component-test/Steps.h"
#include "component-test/TestCases.h"
#include "component-test/UnattendedSteps.h"

namespace componenttest {

using ComponentTestHelper::checkWithTimeout;
using ComponentTestHelper::pause;

// clang-format off
void unattendedSmokeTest() {
    auto& componentTest = ComponentTest::instance();
    auto& unattended = componentTest.getUnattended();

    prepareAndStart(unattended);
    SECTION("Unattended updates itself, when it receives update message") {
        // Cleared before the command, so that values from the agent's start can't satisfy the
        // checks below.
        unattended.connectionRequested = unattended.updateSent = false;
        REQUIRE(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Unattended));
        // Forgets the connections and the components' report, so isIpcConnected() below needs new
        // ones.
        unattended.resetIpcState(false);
        CHECK(unattended.sendUpdateYourself());
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->wasUpdateSent(); }));
        // Also removes the mark. The later check that an update waits for the session depends on
        // starting without one.
        REQUIRE(checkWithTimeout([unattended{ &unattended }] { return unattended->wasUpdateExecuted(); }));
        CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Unattended));
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isIpcConnected(); }, std::chrono::seconds{ 40 }));
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isComponentAlive(); }));
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->wasConnectionRequested(); }));
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->areAllPermissionsGranted(); }));
    }
    SECTION("Unattended session can be started") {
        SECTION("When backend sends a request, a session is created") {
            startSession(unattended, componentTest.getAttended());
        }
        SECTION("Run Basic flow on Unattended session") {
            runBasicFlow(helper::ApplicationType::Unattended);
        }
        SECTION("Try to update while being in-session") {
            CHECK(unattended.sendUpdateYourself("9.0.0.1"));
            CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->wasUpdateSent(); }));
            // The update must wait for the end of the session. Otherwise it would begin now.
            if (checkWithTimeout([&] { return unattended.hasUpdateMark(); }, std::chrono::seconds{ 5 })) FAIL("It did not wait.");
            REQUIRE(checkWithTimeout([unattended{ &unattended }] { return !unattended->wasUpdateExecuted(); }));
        }
        SECTION("Attended session can be ended gracefully") {
            endSession();
        }
        SECTION("After session UA update was successful") {
            // With the session ended, the postponed update may run, and its mark is expected only
            // now.
            REQUIRE(checkWithTimeout([unattended{ &unattended }] { return unattended->wasUpdateExecuted(); }));
            checkThatAgentIsBack(unattended);
            CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isComponentAlive(); }));
        }
    }
    SECTION("Unattended saves given credentials, and they can be revoked") {
        pause(1);
        // Succeeds when the message is sent. Whether anything was stored shows in
        // checkCredentialsArrived(), which one report sets to true and the report of the
        // revocation sets back to false.
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->storeCredentials(); }));
        pause(1);
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->checkCredentialsArrived(); }));
        pause(1);
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->revokeCredentials(); }));
        pause(1);
        CHECK(checkWithTimeout([unattended{ &unattended }] { return !unattended->checkCredentialsArrived(); }));
        pause(1);
    }
    SECTION("customer initiates reboot") {
        // Comes before the restart, so a connection from before it can't count as success. It also
        // calls connect() again, which lets the restarted processes connect.
        unattended.resetIpcState(true);
        restartComputer(helper::ApplicationType::Unattended);
        CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Unattended));
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isIpcConnected(); }));
    }
    // Outside the sections, so each pass that gets this far waits here, not only the one that
    // uninstalls.
    pause(2);
    SECTION("Unattended can be uninstalled and it stops") {
        uninstall(unattended);
        CHECK(checkWithTimeout([unattended{ &unattended }] { return !unattended->isIpcConnected(); }));
        ComponentTestHelper::compareSentAndReceivedLogs();
    }
}
// clang-format on

} // namespace componenttest
