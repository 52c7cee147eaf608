#include "component-test/ComponentTest.h"
#include "component-test/ComponentTestHelper.h"
#include "component-test/Steps.h"
#include "component-test/TestCases.h"

namespace componenttest {

using ComponentTestHelper::checkWithTimeout;

// clang-format off
void attendedStressTest() {
    auto& componentTest = ComponentTest::instance();
    auto& attended = componentTest.getAttended();

    SECTION("prepare ComponentTest for test run") {
        componentTest.prepareTest(helper::ApplicationType::Attended);
    }
    SECTION("Attended can be started") {
        attended.stressParameter = 505;
        REQUIRE(attended.start());
    }
    SECTION("Attended runs and log files exists") {
        CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Attended));
        attended.putInPickedUpState();
        CHECK(checkWithTimeout([] { return ComponentTest::isApplicationLogging(helper::ApplicationType::Attended); }));
    }
    SECTION("session is accepted and data channel pong arrives") {
        REQUIRE(checkWithTimeout([attended{ &attended }] { return attended->sessionAccepted(); }));
        REQUIRE(checkWithTimeout([attended{ &attended }] { return attended->didRecordingStarted(); }));
    }
    SECTION("sending quit from customer side") {
        for (int i = 1; i <= attended.stressParameter; ++i) componentTest.say("Stress line " + std::to_string(i));
        if (!checkWithTimeout([&] { return attended.checkChatLines("Stress line", attended.stressParameter); })) FAIL("Not each line is in the chat, once.");
        attended.changeMockUiAnswer(4, true);
        attended.endSessionAsCustomer();
        THEN("Attended quits gracefully") {
            CHECK(ComponentTest::checkIfApplicationStoppedWithTimeout(helper::ApplicationType::Attended));
            CHECK(checkWithTimeout([attended{ &attended }] { return attended->isIpcDisconnected(); }));
            ComponentTestHelper::compareSentAndReceivedLogs();
        }
    }
}
// clang-format on

} // namespace componenttest
