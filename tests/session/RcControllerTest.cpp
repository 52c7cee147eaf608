#include "session/RcController.h"

#include <algorithm>
#include <catch2/catch.hpp>
#include <chrono>
#include <thread>

#include "session/TestSession.h"
#include "session/UiController.h"
#include "session/UnattendedInstaller.h"
#include "support/TestPlatform.h"

using namespace servicemessages;
using namespace testsession;

TEST_CASE("The technician's hands rest whenever there are windows with a question") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    auto& sessionTasks = *test.scheduler.queue;
    RunningPlatform platform;
    const UiController windows(test.links, *test.session, *test.rights, test.way);
    const UnattendedInstaller installer(*test.session, *test.rights, test.links, test.values, *test.safeStore,
                                        *platform, platform.scheduler(), [] { return false; });
    const auto mayControl = [&] { return test.rights->may(consent::Right::Control); };
    // Somebody has to sign in first, and that may be the technician.
    test.links.hasUi = false;
    test.session->requestFileBrowserPermission();
    sessionTasks.settle();
    test.session->notify(&ISessionControllerClient::onSessionControllerUnattendedInstallRequest, "", "");
    CHECK(mayControl());
    test.links.hasUi = true;
    // New windows are asked anew.
    for (int i = 0; i < 2; ++i) {
        test.links.toUi.clear();
        test.rights->set(consent::Obstacle::QuestionOpen, false);
        test.links.notify(&interprocess::IIpcControllerClient::onIpcClientConnected,
                          helper::toString(helper::ApplicationType::AttendedUi));
        sessionTasks.settle();
        CHECK(test.count<FileBrowserPermissionRequest>() == 1);
        CHECK(test.count<UnattendedPermissionRequest>() == 1);
        CHECK_FALSE(mayControl());
    }
}

TEST_CASE("Each question for unattended access has an answer, and so has an answer without a question") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    RunningPlatform platform;
    UnattendedInstaller installer(*test.session, *test.rights, test.links, test.values, *test.safeStore,
                                  *platform, platform.scheduler(), [] { return false; });
    // As the technician's side reads it.
    const auto told = [&] {
        test.settle();
        std::string text;
        for (const auto& message : std::exchange(test.link->sent, {})) {
            const auto* const status = flatbuffers::GetRoot<SolvaneProtocol::ClientMessage>(message.data())
                                           ->payload_as_CustomerStatusPayload();
            if (!status) continue;
            if (const auto* const control = status->status_as_RemoteControlState())
                text += control->state_as_RemoteControlRunning() ? "running " : "paused ";
            if (const auto* const install = status->status_as_UnattendedInstallStatus())
                text += EnumNameUnattendedInstallState(install->status()) + std::string(" ");
        }
        return text;
    };
    const auto asks = [&] {
        test.links.toUi.clear();
        test.session->notify(&ISessionControllerClient::onSessionControllerUnattendedInstallRequest, "", "");
        REQUIRE(test.count<UnattendedPermissionRequest>() == 1);
        return std::get<UnattendedPermissionRequest>(test.links.toUi.front()).questionId;
    };
    // After it, the windows show no question.
    const auto answer = [&](bool isNo, const auto& question) {
        installer.unattendedPermissionAnswer({isNo, false, question});
        test.rights->set(consent::Obstacle::QuestionOpen, false);
        return told();
    };
    told();
    const auto first = asks();
    CHECK(told() == "paused ");
    CHECK(answer(true, first) == "Failed running ");
    for (const bool isNo : {true, false}) CHECK(answer(isNo, first) == "Failed ");
    // A late yes is none to the next question.
    const auto second = asks();
    CHECK(told() == "paused ");
    installer.unattendedPermissionAnswer({false, false, first});
    CHECK(told() == "");
    CHECK(answer(false, second) == "Started running ");
}

TEST_CASE("A pause comes before what the technician has clicked meanwhile, be it the button that ends it") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    const UiController windows(test.links, *test.session, *test.rights, test.way);
    REQUIRE(test.rights->may(consent::Right::Control));
    test.links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                      helper::ApplicationType::AttendedUi,
                      persistence::json_serialize(ScreenShare{ScreenShareState::CustomerPaused}));
    // In the next task there may be a click.
    CHECK_FALSE(test.rights->may(consent::Right::Control));
}

TEST_CASE("What is copied out of sight of the technician never reaches them, however late its text comes") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    const UiController windows(test.links, *test.session, *test.rights, test.way);
    const auto now = [] {
        // Nothing else happens in the same moment.
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        const auto time = static_cast<std::int64_t>(GetTickCount64());
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        return time;
    };
    const auto isSent = [&](std::optional<std::int64_t> copiedAfter) {
        test.link->sent.clear();
        test.links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                          helper::ApplicationType::AttendedUi,
                          persistence::json_serialize(ClipboardChanged{"text", copiedAfter}));
        test.settle();
        return test.countSent(ClientPayload::CustomerStatusPayload) == 1;
    };
    const auto before = now();
    CHECK(isSent(before));
    const auto obstacle = GENERATE(consent::Obstacle::Refused, consent::Obstacle::NobodyHelps);
    const auto stop = [&](bool stands) { test.rights->set(obstacle, stands); };
    stop(true);
    const auto meanwhile = now();
    for (const auto time : {before, meanwhile}) CHECK_FALSE(isSent(time));
    CHECK_FALSE(isSent({}));
    stop(false);
    CHECK_FALSE(isSent(meanwhile));
    CHECK(isSent(now()));
    CHECK(isSent({}));
}

TEST_CASE("A text is pasted at once or never: later, other windows are in front") {
    TestSession test;
    const UiController windows(test.links, *test.session, *test.rights, test.way);
    const auto paste = [&](const char* text, bool isForced) {
        test.session->notify(&ISessionControllerClient::onSessionControllerSetClipboardText, text, isForced);
        return std::exchange(test.links.toUi, {}).size();
    };
    for (const bool isForced : {true, false}) {
        test.links.hasUi = true;
        CHECK(paste("password", isForced) == 1);
        // Whoever signs in next may be somebody else.
        test.links.hasUi = false;
        CHECK(paste("password", isForced) == 0);
    }
}
