#include <filesystem>
#include <fstream>
#include <string>

#include <catch2/catch.hpp>

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "interprocess/launch/LaunchAsChildActor.h"
#include "support/ManualTaskQueue.h"
#include "support/TestMachine.h"
#include "system/ProcessState.h"

namespace fs = std::filesystem;

namespace {

// Starts no program, but stores the calls.
class LaunchedProgram final : public interprocess::AbstractLaunchActor,
                              private interprocess::ILaunchActorDelegate {
public:
    explicit LaunchedProgram(std::unique_ptr<common::ITaskQueue> queue)
        : AbstractLaunchActor(helper::ApplicationType::AttendedUi, std::move(queue), _log) {
        setDelegate(this);
    }

    std::string name() const override { return "program"; }

    bool canLaunch = true;
    bool runs = true;
    std::string events;

private:
    bool launch(DWORD sessionId) override {
        events += canLaunch ? "launch " + std::to_string(sessionId) + " " : "failure ";
        return canLaunch;
    }
    void terminate() override { events += "terminate "; }
    bool isRunning() const override { return runs; }

    void onApplicationStopped(interprocess::ILaunchActor&) override { events += "stopped "; }
    void onApplicationLaunched(interprocess::ILaunchActor&) override { events += "launched "; }
    void onApplicationRunning(interprocess::ILaunchActor&) override { events += "running "; }

    common::Logger _log{"LaunchedProgram"};
};

} // namespace

TEST_CASE(
    "A program that is kept running is launched again when it doesn't connect, ends, or loses its link") {
    auto owned = std::make_unique<ManualTaskQueue>();
    auto& queue = *owned;
    LaunchedProgram program(std::move(owned));
    const auto after = [&](int ticks) {
        queue.settle();
        for (int i = 0; i < ticks; ++i) {
            program.tick(2);
            queue.settle();
        }
        return std::exchange(program.events, "");
    };
    program.canLaunch = false;
    CHECK(after(2) == "terminate failure failure ");
    program.canLaunch = true;
    CHECK(after(1) == "launch 2 launched ");
    CHECK(after(9) == "");
    CHECK(after(1) == "terminate stopped ");
    CHECK(after(1) == "launch 2 launched ");
    program.runs = false;
    CHECK(after(1) == "terminate stopped ");

    program.runs = true;
    CHECK(after(1) == "launch 2 launched ");
    program.connected();
    CHECK(after(20) == "running ");
    program.disconnected();
    CHECK(after(0) == "terminate stopped ");

    CHECK(after(1) == "launch 2 launched ");
    program.runs = false;
    program.connected();
    program.disconnected();
    CHECK(after(0) == "running terminate stopped ");
}

TEST_CASE("A program that runs as a child ends with its owner") {
    const TestMachine machine;
    const auto program = common::util::getModuleDirectory() / "VeyradeskCustomerAttendedAppUi.exe";
    const auto note = machine.folder() / "process";
    std::ofstream(program) << "#!/bin/sh\necho $$ > '" << note.string() << "'\nexec sleep 100\n";
    fs::permissions(program, fs::perms::owner_all);

    common::Logger log("LaunchActorTest");
    auto owned = std::make_unique<ManualTaskQueue>();
    auto& queue = *owned;
    DWORD process = 0;
    const auto isRunning = [&] {
        return common::util::isProcessRunning(process) == common::util::ProcessState::Running;
    };
    {
        interprocess::LaunchAsChildActor actor(helper::ApplicationType::CustomerAttendedAppUi,
                                               std::move(owned), log);
        queue.settle();
        actor.tick(common::wts::noSession);
        queue.settle();
        for (int i = 0; i < 1000 && !(std::ifstream(note) >> process); ++i) Sleep(10);
        REQUIRE(isRunning());
    }
    for (int i = 0; i < 1000 && isRunning(); ++i) Sleep(10);
    CHECK(!isRunning());
    fs::remove(program);
}
