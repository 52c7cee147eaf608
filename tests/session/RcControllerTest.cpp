#include "session/RcController.h"

#include <catch2/catch.hpp>

#include "session/TestSession.h"

using namespace servicemessages;
using namespace testsession;

TEST_CASE("The technician's input rests while a question is open, also with a new remote control") {
    TestSession test;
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
    test.session->pauseRemoteControl();
    test.session->pauseRemoteControl();
    CHECK(pauses == 2);
    CHECK(newRemoteControlPauses() == 2);
    test.session->resumeRemoteControl();
    CHECK(newRemoteControlPauses() == 1);
    // The user interface with the question has gone, at a moment when there is no link either.
    test.session->resetRcPause();
    sessionTasks.settle();
    CHECK(pauses == 0);
    CHECK(newRemoteControlPauses() == 0);
    test.session->resumeRemoteControl();
    test.session->pauseRemoteControl();
    CHECK(newRemoteControlPauses() == 1);
}
