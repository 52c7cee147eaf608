#include "common/params/Parameters.h"
#include "component-test/ComponentTest.h"
#include "component-test/ComponentTestHelper.h"
#include "component-test/Growth.h"
#include "component-test/Services.h"
#include "component-test/SessionChange.h"
#include "component-test/Steps.h"
#include "component-test/TestCases.h"
#include "component-test/UnattendedSteps.h"
#include "system/SessionProcesses.h"

namespace componenttest {

using ComponentTestHelper::checkWithTimeout;
using ComponentTestHelper::pause;

namespace {

constexpr int tries = 5;

std::wstring serviceName() {
    return common::serviceutils::getServiceName(helper::ApplicationType::Unattended,
                                                &ComponentTest::instance().readTestParameters(), false);
}

std::filesystem::path workFolder() {
    return ComponentTest::instance().readTestParameters().getValue(param::WorkFolder);
}

// Outlives the runs of the test, like the agent.
Growth& growth() {
    static Growth growth;
    return growth;
}

// The package starts a process with another name, which does the update. The end of the package itself must
// not matter.
bool isUpdateUnderWay() {
    return common::wts::FindProcessByName(L"TestedUpdate.exe") != common::wts::noProcess;
}

// clang-format off
void startFromSameFolder(UnattendedComponent& unattended) {
    auto& componentTest = ComponentTest::instance();
    const std::wstring OriginalServiceName = serviceName();
    const std::wstring DummyServiceName = L"VDKRemoteSupport_Test123";
    const std::string companyId = componentTest.readTestParameters().getValue(param::CompanyId);
    const std::filesystem::path workingDirectory = workFolder();

    componentTest.readTestParameters().setValue(param::CompanyId, "Test123");
    unattended.start();
    REQUIRE(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Unattended));
    CHECK(checkWithTimeout([DummyServiceName] { return common::serviceutils::isServiceRunning(DummyServiceName); }));
    CHECK(checkWithTimeout([DummyServiceName, workingDirectory] { return common::serviceutils::stopService(helper::ApplicationType::Unattended, DummyServiceName.c_str(), workingDirectory); }));
    componentTest.readTestParameters().setValue(param::CompanyId, companyId);
    unattended.start();
    REQUIRE(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Unattended));
    CHECK(checkWithTimeout([OriginalServiceName] { return common::serviceutils::isServiceRunning(OriginalServiceName); }));
    CHECK(checkWithTimeout([OriginalServiceName, workingDirectory] { return common::serviceutils::stopService(helper::ApplicationType::Unattended, OriginalServiceName.c_str(), workingDirectory); }));
    common::serviceutils::restartService(DummyServiceName, workingDirectory);
    CHECK(ComponentTest::checkIfApplicationStoppedWithTimeout(helper::ApplicationType::Unattended));
    CHECK(common::serviceutils::startService(DummyServiceName.c_str()) == common::serviceutils::StartServiceStatus::ServiceDisabled);
}

void updateDespiteSignOut(UnattendedComponent& unattended, AttendedComponent& attended) {
    unattended.connectionRequested = unattended.updateSent = false;
    unattended.resetIpcState(false);
    CHECK(unattended.sendUpdateYourself());
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->wasUpdateSent(); }));
    attended.sendSessionChangeEvent(common::SessionChangeEvent::SignOut, helper::ApplicationType::ProcessChecker);
    checkWithTimeout(isUpdateUnderWay);
    ComponentTestHelper::killUnattendedUpdater();
    unattended.resetIpcState(true);
    pause(10);
    REQUIRE(checkWithTimeout([unattended{ &unattended }] { return unattended->wasUpdateExecuted(); }));
    checkThatAgentIsBack(unattended);
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->areAllPermissionsGranted(); }));
    // The user signs out. The agent must still be reachable.
    unattended.resetState(true);
    ComponentTest::instance().playUser("sign-out");
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->wasConnectionRequested(); }));
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isComponentAlive(); }));
    ComponentTest::instance().playUser("sign-in");
    checkThatAgentIsBack(unattended);
}

void tryReconnect(UnattendedComponent& unattended) {
    // With a wrong address, no server would answer for the rest of the test.
    const std::string url = ComponentTest::instance().readTestParameters().getValue(param::WebsiteUrl);
    const std::string receivedUrl = url + "/UnattendedConnection.ashx";
    CHECK(unattended.sendReconnectCommand(url));
    pause(5);
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isComponentAlive(); }));
    CHECK(checkWithTimeout([unattended{ &unattended }, receivedUrl] { return unattended->isConnectedTo(receivedUrl); }));
}

void tryUpdate(UnattendedComponent& unattended, int i) {
    std::stringstream ss;
    ss << "9.0.0." << i;
    unattended.connectionRequested = unattended.updateSent = false;
    CHECK(unattended.sendUpdateYourself(ss.str()));
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->wasUpdateSent(); }));
    unattended.resetIpcState(true);
    REQUIRE(checkWithTimeout([unattended{ &unattended }] { return unattended->wasUpdateExecuted(); }));
    if (i % 2 != 0) ComponentTestHelper::simulateReboot(helper::ApplicationType::Unattended, true);
    checkThatAgentIsBack(unattended);
    CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->areAllPermissionsGranted(); }));
}

} // namespace

void unattendedStabilityTest() {
    auto& componentTest = ComponentTest::instance();
    auto& unattended = componentTest.getUnattended();
    auto& attended = componentTest.getAttended();

    SECTION("Prepare ComponentTest for test run") {
        componentTest.prepareTest(helper::ApplicationType::Unattended);
        growth().clear();
    }
    SECTION("Unattended can be started only once from same folder, and it deletes duplicate service entries") {
        startFromSameFolder(unattended);
    }
    SECTION("Unattended can be started and log files exists") {
        const std::wstring OriginalServiceName = serviceName();
        common::serviceutils::restartService(OriginalServiceName, workFolder());
        checkThatAgentHasStarted(unattended);
        CHECK(checkWithTimeout([OriginalServiceName] { return common::serviceutils::isServiceRunning(OriginalServiceName); }));
        CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->areAllPermissionsGranted(); }));
    }
    SECTION("Unattended tries to update itself even when PC receives signout, when it receives update message") {
        updateDespiteSignOut(unattended, attended);
    }
    for (int i = 1; i <= tries; ++i) {
        SECTION("Unattended tries to reconnect to the given URL after receiving reconnect command. Try >> " + std::to_string(i)) {
            tryReconnect(unattended);
        }
    }
    for (int i = 1; i <= tries; ++i) {
        SECTION("Unattended updates itself, when it receives update message. Even when PC is rebooted. Try >> " + std::to_string(i)) {
            tryUpdate(unattended, i);
        }
    }
    for (int i = 1; i <= tries; ++i) {
        SECTION("Unattended session can be started and ended. Try >> " + std::to_string(i)) {
            SECTION("When backend sends a request, a session is created") {
                unattended.resetIpcState(false);
                CHECK(unattended.sendStartSession());
                checkThatSessionIsAccepted(attended);
            }
            SECTION("Reboot works in session") {
                unattended.resetIpcState(true);
                unattended.connectionRequested = unattended.updateSent = false;
                restartComputer(helper::ApplicationType::Unattended);
                CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Unattended));
                CHECK(checkWithTimeout([unattended{ &unattended }] { return unattended->isIpcConnected(); }));
                checkThatSessionIsAccepted(attended);
            }
            pause(1);
            SECTION("Attended session can be ended gracefully") {
                endSession();
                growth().addRound();
            }
        }
    }
    SECTION("Unattended can be uninstalled and stopped") {
        growth().logTable();
        CHECK(growth().isNone());
        const std::wstring OriginalServiceName = serviceName();
        uninstall(unattended);
        CHECK(checkWithTimeout([unattended{ &unattended }] { return !unattended->isIpcConnected(); }));
        ComponentTestHelper::compareSentAndReceivedLogs();
        CHECK(common::serviceutils::startService(OriginalServiceName.c_str()) == common::serviceutils::StartServiceStatus::ServiceDisabled);
    }
}
// clang-format on

} // namespace componenttest
