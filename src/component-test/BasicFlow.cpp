#include "common/logging/Logger.h"
#include "component-test/ComponentTest.h"
#include "component-test/ComponentTestHelper.h"
#include "component-test/SessionChange.h"
#include "component-test/Steps.h"
#include "component-test/TestCases.h"
#include "text/Text.h"
#include "winbase.h"
#include "winuser.h"

namespace componenttest {

using ComponentTestHelper::checkWithTimeout;
using ComponentTestHelper::pause;

namespace {

std::wstring getClipboardContent() {
    if (!OpenClipboard(nullptr)) return {};
    std::wstring content;
    const auto memory = GetClipboardData(CF_UNICODETEXT);
    if (const void* const characters = memory ? GlobalLock(memory) : nullptr) {
        content = text::fromUtf16(static_cast<const char16_t*>(characters));
        GlobalUnlock(memory);
    }
    CloseClipboard();
    return content;
}

} // namespace

// clang-format off
void runBasicFlow(const helper::ApplicationType& sessionType) {
    auto& attended = ComponentTest::instance().getAttended();
    const bool isAttended = sessionType == helper::ApplicationType::Attended;
    // In other sessions there may be no user to answer.
    const bool isAsked = sessionType != helper::ApplicationType::Unattended;

    WHEN("injecting keyboard events") {
        pause(3);
        attended.injectRcEvents("RC\b\b");
        REQUIRE(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->wasRcEventsApplied(); }));
        pause(1);
    }
    WHEN("clipboard is enabled") {
        pause(1);
        attended.enableClipboardSync();
        THEN("Attended sends clipboard content back") {
            const std::string clipboardText = "Hello there... General Kenobi.";
            const std::wstring wClipboardText = text::toWide(clipboardText);
            pause(1);
            attended.setClipboardText(clipboardText);
            pause(1);
            CHECK(checkWithTimeout([wClipboardText] { return getClipboardContent() == wClipboardText; }));
            pause(1);
        }
    }
    WHEN("asking for filebrowser permission") {
        attended.changeMockUiAnswer(3, false);
        pause(2);
        attended.requestFileBrowserPermission();
        if (isAsked) {
            THEN("permission denied arrives, when Customer says no") {
                REQUIRE(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->checkFileBrowserPermission(false); }));
            }
        } else {
            THEN("permission granted arrives, whatever Customer would say") {
                REQUIRE(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->checkFileBrowserPermission(true); }));
            }
        }
    }
    WHEN("asking for filebrowser permission") {
        attended.changeMockUiAnswer(3, true);
        pause(2);
        attended.requestFileBrowserPermission();
        THEN("permission granted arrives, when Customer says yes") {
            REQUIRE(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->checkFileBrowserPermission(true); }));
        }
    }
    SECTION("system info polling works") {
        attended.sendSystemInfoPolling(true);
        attended.sendSystemInfoPolling(false);
        REQUIRE(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->checkSystemInfoArrived(); }));
    }
    SECTION("after ice connection failed, Attended recovers") {
        pause(1);
        attended.simulateIceConnectionFailure();
        CHECK(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->checkResetMediaArrived(); }));
        if (isAttended)
            CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(helper::ApplicationType::Attended));
        CHECK(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->isIpcConnected(); }));
        pause(2);
        CHECK(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->serviceStarted(); }));
        CHECK(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->pongReceived(); }));
        attended.putInPickedUpState();
        CHECK(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->isInPickedUpState(); }));
    }
    WHEN("Attended receives a session event") {
        pause(2);
        attended.sendSessionChangeEvent(common::SessionChangeEvent::ScreenLock, helper::ApplicationType::Attended);
        CHECK(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->sessionChangeEventReceived(common::SessionChangeEvent::ScreenLock); }));
        pause(2);
        attended.sendSessionChangeEvent(common::SessionChangeEvent::ScreenUnlock, helper::ApplicationType::Attended);
        CHECK(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->sessionChangeEventReceived(common::SessionChangeEvent::ScreenUnlock); }));
    }
    SECTION("after any or all of the process crash, Attended recovers") {
        pause(1);
        attended.crashProcesses();
        CHECK(ComponentTest::checkIfApplicationRunningWithTimeout(sessionType));
        if (!isAttended)
            CHECK(ComponentTestHelper::checkWithTimeout([] { return ComponentTest::isComponentRunning(helper::ApplicationType::AttendedUi); }, std::chrono::seconds{ 20 }));
        CHECK(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->pongReceived(); }, std::chrono::seconds{ 30 }));
        attended.putInPickedUpState();
        CHECK(ComponentTestHelper::checkWithTimeout([attended{ &attended }] { return attended->isInPickedUpState(); }));
    }
}
// clang-format on

} // namespace componenttest
