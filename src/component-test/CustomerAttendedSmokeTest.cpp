#include "component-test/ComponentTest.h"
#include "component-test/ComponentTestHelper.h"
#include "component-test/Steps.h"
#include "component-test/TestCases.h"
#include "component-test/UnattendedSteps.h"

namespace componenttest {

using ComponentTestHelper::checkWithTimeout;

namespace {

constexpr auto pinCode = "846203517";

} // namespace

// clang-format off
void customerAttendedSmokeTest() {
    auto& componentTest = ComponentTest::instance();
    auto& caa = componentTest.getCaa();
    auto& attended = componentTest.getAttended();

    SECTION("Prepare ComponentTest for test run") {
        componentTest.prepareTest(helper::ApplicationType::CustomerAttendedApp);
    }
    SECTION("CustomerAttendedApp can be started and log files exists") {
        caa.start();
        REQUIRE(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::CustomerAttendedApp));
        CHECK(checkWithTimeout([] { return ComponentTest::isApplicationLogging(helper::ApplicationType::CustomerAttendedApp); }));
        CHECK(checkWithTimeout([caa{ &caa }] { return !caa->isComponentReportingToBackend(); }));
        CHECK(checkWithTimeout([caa{ &caa }] { return caa->isIpcConnected(); }));
    }
    SECTION("CustomerAttendedApp updates itself, when it receives update message") {
        CHECK(checkWithTimeout([caa{ &caa }] { return caa->checkUpdateRequested(); }));
        caa.sendIpcMessage(helper::ApplicationType::CustomerAttendedApp, true, caa.updateMessage());
        CHECK(checkWithTimeout([caa{ &caa }] { return caa->wasUpdateSent(); }));
        caa.resetState(true);
        CHECK(checkWithTimeout([caa{ &caa }] { return caa->wasUpdateExecuted(); }));
        CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::CustomerAttendedApp));
        CHECK(checkWithTimeout([caa{ &caa }] { return caa->isIpcConnected(); }, std::chrono::seconds{ 20 }));
        CHECK(checkWithTimeout([caa{ &caa }] { return caa->areAllPermissionsGranted(); }));
    }
    SECTION("CustomerAttendedApp session can be started") {
        SECTION("On customer request CustomerAttendedApp joins a session") {
            componentTest.openSession(pinCode);
            caa.joinSession(pinCode);
            CHECK(checkWithTimeout([attended{ &attended }] { return attended->serviceStarted(); }));
            attended.putInPickedUpState();
            CHECK(checkWithTimeout([attended{ &attended }] { return attended->sessionAccepted(); }));
            CHECK(checkWithTimeout([attended{ &attended }] { return attended->pongReceived(); }));
        }
        SECTION("Run Basic flow on CustomerAttendedApp session") {
            runBasicFlow(helper::ApplicationType::CustomerAttendedApp);
        }
        SECTION("Attended session is ended") {
            endSession();
        }
    }
    SECTION("CustomerAttendedApp saves given credentials, and they can be revoked") {
        CHECK(caa.storeCredentials());
        CHECK(checkWithTimeout([caa{ &caa }] { return caa->checkCredentialsArrived(); }));
        CHECK(caa.revokeCredentials());
        CHECK(checkWithTimeout([caa{ &caa }] { return !caa->checkCredentialsArrived(); }));
    }
    SECTION("customer initiates reboot") {
        caa.resetIpcState(true);
        restartComputer(helper::ApplicationType::CustomerAttendedApp);
        CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::CustomerAttendedApp));
        CHECK(checkWithTimeout([caa{ &caa }] { return caa->isIpcConnected(); }));
    }
    SECTION("CustomerAttendedApp can be uninstalled and it stops") {
        CHECK(caa.sendUninstallAsCustomer());
        CHECK(ComponentTest::checkIfApplicationStoppedWithTimeout(helper::ApplicationType::CustomerAttendedApp));
        CHECK(checkWithTimeout([caa{ &caa }] { return !caa->isIpcConnected(); }));
        ComponentTestHelper::compareSentAndReceivedLogs();
    }
}
// clang-format on

} // namespace componenttest
