#include "remote-control/RCApplication.h"

#include <catch2/catch.hpp>

#include "common/params/JsonFileParams.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "support/InputWitness.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/TestMachine.h"

using namespace interprocess::ipcmessages;

TEST_CASE(
    "Nothing of the technician's reaches the desktop while the customer answers a question or shows "
    "nothing") {
    const TestMachine machine;
    const MachineScreen screen("400x300");
    InputWitness witness(machine.folder());
    common::JsonFileParams params((machine.folder() / "params.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite);
    const auto scheduler = common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"),
                                                            std::chrono::milliseconds(1));
    rc::RCApplication application({}, *scheduler, params);
    application.start();
    const auto say = [&](const IpcMessage& message) {
        application.onIpcMessage(persistence::json_serialize(message));
    };
    say(StartRemoteControlRequest{true});

    // Ctrl+V is the one input that the session asks for. Whatever else has come would stand before it.
    const std::string paste = "+37 +55 -55 -37 ";
    const auto pastes = [&](std::chrono::seconds limit = std::chrono::seconds(30)) {
        say(ForcePasteRequest{});
        std::string played;
        const auto end = std::chrono::steady_clock::now() + limit;
        scheduler->runWhile([&] {
            played += witness.next("");
            return played.size() < paste.size() && std::chrono::steady_clock::now() < end;
        });
        return played;
    };
    // The picture takes a moment.
    REQUIRE(Installation::waitFor([&] { return pastes(std::chrono::seconds(3)) == paste; }));
    say(PauseRcRequest{});
    say(PauseRcRequest{});
    say(ForcePasteRequest{});
    say(ResumeRcRequest{});
    say(ForcePasteRequest{});
    say(ResumeRcRequest{});
    CHECK(pastes() == paste);
    say(PauseRcRequest{});
    say(PauseRcRequest{});
    say(ForcePasteRequest{});
    say(ResetRcPauseRequest{});
    CHECK(pastes() == paste);
    say(ScreenShare{ScreenShareState::CustomerPaused});
    CHECK(pastes(std::chrono::seconds(1)) == "");
    say(ScreenShare{ScreenShareState::CustomerResumed});
    CHECK(pastes() == paste);
    // Nor has anything come behind them.
    CHECK(witness.next("") == "");
}
