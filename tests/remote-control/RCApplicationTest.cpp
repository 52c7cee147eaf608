/*
 * Drives the remote control application with JSON messages and watches what comes out of it: the
 * key events that reach the X screen, and the messages handed to its delegate. The rights object
 * is shared between test and application, so a test can set or lift an obstacle while the
 * application keeps running. The application's tasks belong to the scheduler, so a test has to run
 * that scheduler while it waits for a result.
 */
#include "remote-control/RCApplication.h"

#include <catch2/catch.hpp>

#include "common/params/JsonFileParams.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "support/HostPrograms.h"
#include "support/InputWitness.h"
#include "support/Installation.h"
#include "support/LogLines.h"
#include "support/MachineScreen.h"
#include "support/TestMachine.h"

using namespace consent;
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
    const auto store = common::createSafeStore(params);
    TechnicianRights rights(*store, true, [&] { return CustomersWord(machine.folder()); });
    rc::RCApplication application(*scheduler, params, rights);
    application.start();
    const auto say = [&](const IpcMessage& message) {
        application.onIpcMessage(persistence::json_serialize(message));
    };
    // The application holds these rights by reference, so a later change reaches it without a
    // message.
    for (const auto obstacle :
         {Obstacle::NobodyHelps, Obstacle::NoWindows, Obstacle::QuestionOpen, Obstacle::TechnicianShows})
        rights.set(obstacle, false);
    say(StartRemoteControlRequest{});

    // The session only asks for Ctrl+V. Other input would appear before it.
    const std::string paste = "+37 +55 -55 -37 ";
    // Asks for one paste and returns what was played as soon as 16 characters, the length of the
    // expected text, have come or the limit has passed. A wrong sequence of that length is
    // returned as well, so the callers compare the text.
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
    // The first picture takes some time.
    REQUIRE(Installation::waitFor([&] { return pastes(std::chrono::seconds(3)) == paste; }));
    // A request made while the question is open has to be dropped, not kept for later. If it were
    // played afterwards, the checks below would find more than one paste.
    rights.set(Obstacle::QuestionOpen, true);
    say(ForcePasteRequest{});
    rights.set(Obstacle::QuestionOpen, false);
    CHECK(pastes() == paste);
    rights.set(Obstacle::Refused, true);
    // Nothing is expected, so this wait lasts for its whole limit, which is why it is short.
    CHECK(pastes(std::chrono::seconds(1)) == "");
    rights.answer(true);
    CHECK(pastes() == paste);
    // No other input has arrived after it.
    CHECK(witness.next("") == "");
}

TEST_CASE("While no technician is there, no change of the monitors says that the screen is seen") {
    struct Session final : common::IApplicationDelegate {
        void sendMessage(helper::ApplicationType, helper::ApplicationType, const std::string& json) override {
            // Other kinds of messages may pass; only DisplayChanged is counted.
            if (std::holds_alternative<DisplayChanged>(*persistence::json_deserialize(json))) ++told;
        }
        int told = 0;
    };
    const TestMachine machine;
    const MachineScreen screen("400x300");
    const LogLines log;
    common::JsonFileParams params((machine.folder() / "params.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite);
    const auto scheduler = common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"),
                                                            std::chrono::milliseconds(1));
    const auto store = common::createSafeStore(params);
    TechnicianRights rights(*store, true, [&] { return CustomersWord(machine.folder()); });
    Session session;
    rc::RCApplication application(*scheduler, params, rights);
    application.setDelegate(&session);
    application.start();
    for (const auto obstacle : {Obstacle::NobodyHelps, Obstacle::NoWindows, Obstacle::TechnicianShows})
        rights.set(obstacle, false);
    application.onIpcMessage(persistence::json_serialize(StartRemoteControlRequest{}));

    const auto steps = scheduler->createTaskQueue("steps");
    // Runs the step once the log holds the given number of startCapturing lines, and asks to be
    // run again until then. The task outlives this call, so it keeps the number and the step by
    // value; references to them would dangle.
    const auto after = [&](std::size_t capturers, std::function<void()> step) {
        steps->push(
            [&, capturers, step = std::move(step)](bool& runAgain, std::uint32_t) {
                runAgain = log.find("startCapturing").size() < capturers;
                if (!runAgain) step();
            },
            50);
    };
    // The monitors may change only after capturing has begun, or there would be no change to
    // notice. The second start shows that the change has been handled, and only then does a
    // missing message prove something.
    after(1, [] { runOnHost("xrandr --setmonitor left 200/100x300/100+0+0 screen"); });
    after(2, [&] { scheduler->stop(); });
    scheduler->run();
    CHECK(session.told == 0);
}
