#include "component-test/ComponentTest.h"
#include "component-test/ComponentTestHelper.h"
#include "component-test/SessionChange.h"
#include "component-test/Steps.h"
#include "component-test/TestCases.h"

namespace componenttest {

using ComponentTestHelper::checkWithTimeout;
using ComponentTestHelper::pause;

namespace {

// This must be true after each section: the next one needs a session with a technician.
void checkThatSessionIsPickedUp(AttendedComponent& attended) {
    const bool applicationRunning =
        ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Attended);
    CHECK(applicationRunning);
    const bool attendedIpcConnected = checkWithTimeout([&] { return attended.isAttendedIpcConnected(); });
    CHECK(attendedIpcConnected);
    const bool serviceStarted = checkWithTimeout([&] { return attended.serviceStarted(); });
    CHECK(serviceStarted);
    const bool uiStarted = checkWithTimeout([&] { return attended.uiStarted(); });
    CHECK(uiStarted);
    const bool ipcConnected = checkWithTimeout([&] { return attended.isIpcConnected(); });
    CHECK(ipcConnected);
    attended.putInPickedUpState();
    checkWithTimeout([&] { return attended.pongReceived(); });
    const bool pickedUpReceived = checkWithTimeout([&] { return attended.isInPickedUpState(); });
    CHECK(pickedUpReceived);
    if (!applicationRunning || !attendedIpcConnected || !serviceStarted || !uiStarted || !ipcConnected ||
        !pickedUpReceived) {
        attended.logState();
    }
}

} // namespace

// clang-format off
void attendedSmokeTest() {
    auto& componentTest = ComponentTest::instance();
    auto& attended = componentTest.getAttended();
    pause(2);

    SECTION("Attended starts") {
        componentTest.prepareTest(helper::ApplicationType::Attended);
        REQUIRE(attended.start());
        CHECK(checkWithTimeout([] { return ComponentTest::isApplicationLogging(helper::ApplicationType::Attended); }, std::chrono::seconds{ 25 }));
    }
    SECTION("test basic flow") {
        runBasicFlow(helper::ApplicationType::Attended);
    }
    SECTION("Pause and resume screen share from customer side, check if backend receives command and the media stopped to share screen") {
        pause(2);
        attended.changeScreenShareState(interprocess::ipcmessages::ScreenShareState::CustomerPaused);
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->checkScreenSharingPauseReceivedToBackend(); }));
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->checkScreenSharingPauseReceivedToMedia(); }));
        attended.changeScreenShareState(interprocess::ipcmessages::ScreenShareState::CustomerResumed);
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->checkScreenSharingResumeReceivedToBackend(); }));
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->checkScreenSharingResumeReceivedToMedia(); }));
    }
    SECTION("backend commands Attended to Reboot") {
        attended.sendRebootCommand();
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->checkRestartMessageReceived(); }));
        CHECK(checkWithTimeout([attended{ &attended }] { return !attended->isIpcConnected(); }));
        CHECK(ComponentTest::checkIfApplicationStoppedWithTimeout(helper::ApplicationType::Attended));
        componentTest.startApplication(helper::ApplicationType::Attended);
        CHECK(checkWithTimeout([attended{ &attended }] { return !attended->isIpcConnected(); }));
    }
    SECTION("customer initiates reboot") {
        ComponentTestHelper::simulateReboot(helper::ApplicationType::Attended, false);
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->checkRestartMessageReceived(); }));
        CHECK(ComponentTest::checkIfApplicationStoppedWithTimeout(helper::ApplicationType::Attended));
        CHECK(checkWithTimeout([attended{ &attended }] { return !attended->isIpcConnected(); }));
        componentTest.startApplication(helper::ApplicationType::Attended);
        CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Attended));
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->serviceStarted(); }));
        attended.putInPickedUpState();
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->pongReceived(); }));
        pause(5);
    }
    WHEN("elevation request is sent to Attended") {
        attended.sendElevationRequest();
        CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Attended));
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->isElevated(); }, std::chrono::seconds{ 20 }));
    }
    SECTION("test basic flow in admin mode as well") {
        runBasicFlow(helper::ApplicationType::Attended);
    }
    SECTION("send ctrl+alt+del request to Attended") {
        attended.sendCtrlAltDel();
        const bool ctrlAltDelApplied = checkWithTimeout([&] { return attended.wasCtrlAltDelApplied(); });
        CHECK(ctrlAltDelApplied);
        if (ctrlAltDelApplied) attended.injectRcEvents("\x1B");
    }
    SECTION("Attended handles signout/signin events") {
        pause(2);
        attended.sendSessionChangeEvent(common::SessionChangeEvent::SignOut, helper::ApplicationType::Attended);
        // The user must really sign out. Otherwise the process checker would start the windows again.
        componentTest.playUser("sign-out");
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->sessionChangeEventReceived(common::SessionChangeEvent::SignOut); }));
        CHECK(checkWithTimeout([] { return !ComponentTest::isComponentRunning(helper::ApplicationType::AttendedUi); }));
        attended.sendSessionChangeEvent(common::SessionChangeEvent::SignOut, helper::ApplicationType::ProcessChecker);
        CHECK(checkWithTimeout([] { return ComponentTest::isComponentRunning(helper::ApplicationType::Attended); }));
        CHECK(checkWithTimeout([attended{ &attended }] { return attended->serviceStarted(); }));
        CHECK(checkWithTimeout([] { return !ComponentTest::isComponentRunning(helper::ApplicationType::AttendedUi); }));
        pause(2);
        componentTest.playUser("sign-in");
        attended.sendSessionChangeEvent(common::SessionChangeEvent::SignIn, helper::ApplicationType::ProcessChecker);
        pause(2);
    }
    SECTION("sending quit from customer side") {
        pause(2);
        attended.changeMockUiAnswer(4, true);
        pause(1);
        attended.endSessionAsCustomer();
        THEN("Attended quits gracefully") {
            CHECK(ComponentTest::checkIfApplicationStoppedWithTimeout(helper::ApplicationType::Attended));
            CHECK(checkWithTimeout([attended{ &attended }] { return attended->isIpcDisconnected(); }));
            ComponentTestHelper::compareSentAndReceivedLogs();
        }
    }
    if (!attended.attendedGracefullyQuit()) checkThatSessionIsPickedUp(attended);
}
// clang-format on

} // namespace componenttest
