#include "component-test/UnattendedSteps.h"

#include "component-test/ComponentTest.h"
#include "component-test/ComponentTestHelper.h"
#include "component-test/Steps.h"

namespace componenttest {

using ComponentTestHelper::checkWithTimeout;

// clang-format off
void checkThatAgentHasStarted(UnattendedComponent& unattended) {
    REQUIRE(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Unattended));
    CHECK(checkWithTimeout([] { return ComponentTest::isApplicationLogging(helper::ApplicationType::Unattended); }));
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isComponentReportingToBackend(); }));
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isIpcConnected(); }));
}

void prepareAndStart(UnattendedComponent& unattended) {
    SECTION("Prepare ComponentTest for test run") {
        ComponentTest::instance().prepareTest(helper::ApplicationType::Unattended);
    }
    SECTION("Unattended can be started and log files exists") {
        unattended.start();
        checkThatAgentHasStarted(unattended);
    }
}

void sitOutOutage(UnattendedComponent& unattended) {
    unattended.setBackendOnline(false);
    ComponentTestHelper::pause(30);
    unattended.setBackendOnline(true);
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isComponentAlive(); }));
}

void checkThatSessionIsAccepted(AttendedComponent& attended) {
    CHECK(checkWithTimeout([attended{ &attended }] { return attended->serviceStarted(); }, std::chrono::seconds{ 20 }));
    attended.putInPickedUpState();
    CHECK(checkWithTimeout([attended{ &attended }] { return attended->sessionAccepted(); }));
}

void startSession(UnattendedComponent& unattended, AttendedComponent& attended) {
    CHECK(unattended.sendStartSession());
    checkThatSessionIsAccepted(attended);
    CHECK(checkWithTimeout([attended{ &attended }] { return attended->pongReceived(); }));
}

void endSession() {
    auto& componentTest = ComponentTest::instance();
    componentTest.getAttended().endSessionAsAgent();
    CHECK(checkWithTimeout( [componentTest{ &componentTest }] { return componentTest->getAttended().isIpcDisconnected(); }, std::chrono::seconds{ 20 }));
}

void checkThatAgentIsBack(UnattendedComponent& unattended) {
    CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Unattended));
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isIpcConnected(); }, std::chrono::seconds{ 40 }));
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->wasConnectionRequested(); }));
}

void restartComputer(helper::ApplicationType type) {
    ComponentTestHelper::simulateReboot(type, true);
    if (ComponentTest::checkIfApplicationStoppedWithTimeout(type)) ComponentTest::instance().startApplication(type);
}

void uninstall(UnattendedComponent& unattended) {
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->sendUninstallYourself(); }));
    CHECK(ComponentTest::checkIfApplicationStoppedWithTimeout(helper::ApplicationType::Unattended));
}
// clang-format on

} // namespace componenttest
