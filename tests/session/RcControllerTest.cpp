#include "session/RcController.h"

#include <catch2/catch.hpp>

#include "session/TestSession.h"
#include "session/UiController.h"
#include "session/UnattendedInstaller.h"
#include "support/TestPlatform.h"

using namespace servicemessages;
using namespace testsession;
using Question = ISessionController::Question;

TEST_CASE("The technician's input rests while a question is open, also with a new remote control") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    auto& sessionTasks = *test.scheduler.queue;
    int pauses = 0;
    RcController controller(*test.session, test.scheduler, [&](const IpcMessage& message) {
        if (std::get_if<PauseRcRequest>(&message)) ++pauses;
        if (std::get_if<ResumeRcRequest>(&message)) --pauses;
        if (std::get_if<ResetRcPauseRequest>(&message)) pauses = 0;
    });
    const auto newRemoteControlPauses = [&] {
        pauses = 0;
        controller.startRemoteControl(true);
        return pauses;
    };
    test.session->pauseRemoteControl(Question::Files);
    test.session->pauseRemoteControl(Question::UnattendedAccess);
    CHECK(pauses == 2);
    CHECK(newRemoteControlPauses() == 2);
    test.session->resumeRemoteControl(Question::Files);
    CHECK(newRemoteControlPauses() == 1);
    // The user interface with the question has gone, at a moment when there is no link either.
    test.session->resetRcPause();
    sessionTasks.settle();
    CHECK(pauses == 0);
    CHECK(newRemoteControlPauses() == 0);
    test.session->resumeRemoteControl(Question::Files);
    test.session->pauseRemoteControl(Question::Files);
    CHECK(newRemoteControlPauses() == 1);
    test.session->resumeRemoteControl(Question::Files);

    // The windows that have asked are replaced before anybody misses them, and the new ones ask again.
    const UiController windows(test.links, *test.session);
    test.session->requestFileBrowserPermission();
    test.session->sendChatHistory();
    sessionTasks.settle();
    CHECK(newRemoteControlPauses() == 1);
    test.session->fileBrowserPermissionResponse(false);
    sessionTasks.settle();
    CHECK(newRemoteControlPauses() == 0);
}

TEST_CASE("The technician's input rests whenever there are windows with a question, and only then") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    auto& sessionTasks = *test.scheduler.queue;
    RunningPlatform platform;
    int pauses = 0;
    const RcController controller(*test.session, test.scheduler, [&](const IpcMessage& message) {
        if (std::get_if<PauseRcRequest>(&message)) ++pauses;
        if (std::get_if<ResetRcPauseRequest>(&message)) pauses = 0;
    });
    const UiController windows(test.links, *test.session);
    const UnattendedInstaller installer(*test.session, test.links, test.values, *platform, test.scheduler);
    const auto happensToWindows = [&](auto event, bool areThere) {
        test.links.hasUi = areThere;
        test.links.notify(event, helper::toString(helper::ApplicationType::AttendedUi));
        sessionTasks.settle();
    };
    using Links = interprocess::IIpcControllerClient;

    // Somebody has to sign in first, and that may be the technician.
    test.links.hasUi = false;
    test.session->requestFileBrowserPermission();
    sessionTasks.settle();
    test.session->notify(&ISessionControllerClient::onSessionControllerUnattendedInstallRequest, "", "");
    CHECK(pauses == 0);
    for (int i = 0; i < 2; ++i) {
        happensToWindows(&Links::onIpcClientConnected, true);
        CHECK(pauses == 2);
        CHECK(std::exchange(test.links.toUi, {}).size() == 2);
        happensToWindows(&Links::onIpcClientDisconnected, false);
        CHECK(pauses == 0);
    }
}

TEST_CASE("A pause comes before what the technician has clicked meanwhile, be it the button that ends it") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    bool isPaused = false;
    const RcController controller(*test.session, test.scheduler, [&](const IpcMessage& message) {
        if (const auto* const share = std::get_if<ScreenShare>(&message))
            isPaused = share->state == ScreenShareState::CustomerPaused;
    });
    const UiController windows(test.links, *test.session);
    test.links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                      helper::ApplicationType::AttendedUi,
                      persistence::json_serialize(ScreenShare{ScreenShareState::CustomerPaused}));
    // In the next task there may be a click.
    CHECK(isPaused);
}

TEST_CASE("A text is pasted at once or never: later, other windows are in front") {
    TestSession test;
    const UiController windows(test.links, *test.session);
    const auto paste = [&](const char* text, bool isForced) {
        test.session->notify(&ISessionControllerClient::onSessionControllerSetClipboardText, text, isForced);
        return std::exchange(test.links.toUi, {}).size();
    };
    CHECK(paste("password", true) == 1);
    // While nobody is signed in, only the clipboard's text can wait.
    test.links.hasUi = false;
    CHECK(paste("password", true) == 0);
    CHECK(paste("copied", false) == 1);
}
