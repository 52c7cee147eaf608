// Two tests with the same story: the servers are offline for a while, and after that the agent connects again
// and works as before.

#include "component-test/ComponentTest.h"
#include "component-test/ComponentTestHelper.h"
#include "component-test/Steps.h"
#include "component-test/TestCases.h"
#include "component-test/UnattendedSteps.h"

namespace componenttest {

using ComponentTestHelper::checkWithTimeout;

namespace {

// clang-format off
void uninstallAndLookAtLinks(UnattendedComponent& unattended) {
    uninstall(unattended);
    // Holds as soon as one of the two processes is gone; it doesn't wait for both.
    CHECK(checkWithTimeout([unattended{ &unattended }] { return !unattended->isIpcConnected(); }));
    ComponentTestHelper::compareSentAndReceivedLogs();
}

} // namespace

void unattendedOfflineTest() {
    auto& componentTest = ComponentTest::instance();
    auto& unattended = componentTest.getUnattended();

    // Stands outside the sections, so every pass calls it. The sections below then run in order,
    // one innermost section per pass, and each relies on what the earlier passes left: the outage
    // is over, and the session is closed before the uninstall.
    prepareAndStart(unattended);
    SECTION("Time out Unattended Heartbeat check") {
        sitOutOutage(unattended);
    }
    SECTION("Unattended session can be started after server is back online") {
        SECTION("When backend sends a request, a session is created") {
            startSession(unattended, componentTest.getAttended());
        }
        SECTION("Attended session can be ended gracefully") {
            endSession();
        }
    }
    SECTION("Unattended can be uninstalled and it stops") {
        uninstallAndLookAtLinks(unattended);
    }
}

void unattendedWebsocketTest() {
    auto& componentTest = ComponentTest::instance();
    auto& unattended = componentTest.getUnattended();

    SECTION("Prepare ComponentTest for test run") {
        componentTest.prepareTest(helper::ApplicationType::Unattended);
    }
    SECTION("Unattended can be started and log files exists") {
        // Drops what is known of earlier connections, so that the checks after the start can't
        // pass on them.
        unattended.resetIpcState(true);
        unattended.start();
        checkThatAgentHasStarted(unattended);
    }
    WHEN("Time out Unattended Heartbeat check") {
        // This call belongs to every pass that enters the WHEN. One pass goes on to start and end
        // a session, a later one calls it again and then uninstalls. In unattendedOfflineTest()
        // the outage has a section of its own and isn't repeated once that is done.
        sitOutOutage(unattended);
        THEN("Unattended session can be started after server is back online") {
            startSession(unattended, componentTest.getAttended());
            THEN("Attended session can be ended gracefully") {
                endSession();
            }
        }
        WHEN("Uninstall yourself sent") {
            THEN("Unattended can be uninstalled and it stops") {
                uninstallAndLookAtLinks(unattended);
            }
        }
    }
}
// clang-format on

} // namespace componenttest
