// The session inside an agent, when its end is asked for at an awkward moment.

#include <fstream>

#include <catch2/catch.hpp>

#include "agent/RemoteSession.h"
#include "common/params/ComputerParams.h"
#include "platform/state/Settings.h"
#include "support/AgentLink.h"
#include "support/LogLines.h"
#include "support/TestPlatform.h"
#include "system/SafeStoreWin.h"

using solvane::unattended::RemoteSession;
using StopType = RemoteSession::StopType;

TEST_CASE("A session that is to end does so once, also where it was about to begin anew") {
    const LogLines log;
    TestPlatform platform;
    std::filesystem::current_path(platform.folder());
    // Nobody answers there.
    std::ofstream("params.json") << R"({"SessionId":"1","WebsocketUrl":"wss://127.0.0.1:9"})";

    const common::IApplication::Arguments arguments{"agent"};
    common::ComputerParams params;
    common::SafeStoreWin store(params, "host", "salt");
    common::Logger logger("Agent");
    const auto queue = platform.scheduler().createTaskQueue("Agent");
    int starts = 0, ends = 0;
    RemoteSession session(
        {arguments, platform.scheduler(), params, *platform,
         std::make_shared<extension::EventLoopEnvironment>(), store, *queue, logger, [] { return false; }},
        {[&] { ++starts; }, [] {}, [&] { ++ends; }, [] {}});
    REQUIRE(session.start());
    REQUIRE(platform.runUntil([&] { return starts == 1; }));
    // The technician can sign in. The agent keeps more there.
    store.setValue("Username", "anna");
    store.setValue("VDKV4CredentialsStored", "1");

    SECTION("it is about to begin anew") {
        session.stop(StopType::RcFailed);
    }
    SECTION("it is just ending") {
        session.stop(StopType::CustomerClose);
        REQUIRE(platform.runUntil([&] { return log.count("disconnected, session done") > 0; }));
    }
    SECTION("it is about to restart a computer that does not restart") {
        REQUIRE(platform::setSetting("restarts", "noted"));
        session.stop(StopType::AgentRebootRequest);
    }
    SECTION("it waits for a restart of the computer that does not come") {
        REQUIRE(platform::setSetting("restarts", "noted"));
        session.stop(StopType::AgentRebootRequest);
        REQUIRE(platform.runUntil([&] { return log.count("over and out") > 0; }));
    }
    session.stop(StopType::ForcedSessionTakeover);
    CHECK(platform.runUntil([&] { return ends > 0; }));
    platform.runUntil([] { return false; }, std::chrono::seconds(1));
    CHECK(ends == 1);
    CHECK(log.count("Session restart needed.") == 0);
    CHECK_FALSE(RemoteSession::hasParameters());
    CHECK_FALSE(store.hasValue("VDKV4CredentialsStored"));
    session.stopForGood(StopType::Normal, [] {});
    session.release();
    // As the agent does before it lets go of the session.
    queue->finish([] {}, true);
}

TEST_CASE("A session whose servers never answer ends as long as those of the agent do") {
    TestPlatform platform;
    std::filesystem::current_path(platform.folder());
    std::ofstream("params.json") << R"({"SessionId":"1","WebsocketUrl":"wss://127.0.0.1:9"})";
    const common::IApplication::Arguments arguments{"agent"};
    common::ComputerParams params;
    common::SafeStoreWin store(params, "host", "salt");
    common::Logger logger("Agent");
    // A minute takes 60 ms.
    HastyScheduler hasty(platform.scheduler(), 1000);
    const auto queue = hasty.createTaskQueue("Agent");
    bool isOnline = false, isOver = false;
    RemoteSession session({arguments, platform.scheduler(), params, *platform,
                           std::make_shared<extension::EventLoopEnvironment>(), store, *queue, logger,
                           [&] { return isOnline; }},
                          {[] {}, [] {}, [&] { isOver = true; }, [] {}});
    REQUIRE(session.start());
    // Perhaps there is no network.
    CHECK_FALSE(platform.runUntil([&] { return isOver; }, std::chrono::seconds(2)));
    isOnline = true;
    CHECK(platform.runUntil([&] { return isOver; }));
    queue->finish([] {}, true);
}
