// The session inside an agent, when its end is asked for at an awkward moment.

#include <fstream>
#include <optional>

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

namespace {

// An agent with a session whose servers never answer, and pauses that are shorter by a factor.
struct Agent {
    explicit Agent(std::int64_t haste = 1) : hasty(platform.scheduler(), haste) {
        std::filesystem::current_path(platform.folder());
        std::ofstream("params.json") << R"({"SessionId":"1","WebsocketUrl":"wss://127.0.0.1:9"})";
        session.emplace(RemoteSession::Host{platform.scheduler(), params, *platform,
                                            std::make_shared<extension::EventLoopEnvironment>(), store,
                                            *queue, logger, [this] { return isOnline; }},
                        RemoteSession::Events{[this] { ++starts; }, [] {}, [this] { ++ends; }, [] {}});
    }
    // As the agent does before it lets go of the session.
    ~Agent() {
        queue->finish([] {}, true);
    }

    TestPlatform platform;
    common::ComputerParams params;
    common::SafeStoreWin store{params, "host", "salt"};
    common::Logger logger{"Agent"};
    HastyScheduler hasty;
    const std::unique_ptr<common::ITaskQueue> queue = hasty.createTaskQueue("Agent");
    bool isOnline = false;
    int starts = 0, ends = 0;
    std::optional<RemoteSession> session;
};

} // namespace

TEST_CASE("A session that is to end does so once, also where it was about to begin anew") {
    const LogLines log;
    Agent agent;
    auto& platform = agent.platform;
    auto& session = *agent.session;
    auto& store = agent.store;
    REQUIRE(session.start());
    REQUIRE(platform.runUntil([&] { return agent.starts == 1; }));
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
    CHECK(platform.runUntil([&] { return agent.ends > 0; }));
    platform.runUntil([] { return false; }, std::chrono::seconds(1));
    CHECK(agent.ends == 1);
    CHECK(log.count("Session restart needed.") == 0);
    CHECK_FALSE(RemoteSession::hasParameters());
    CHECK_FALSE(store.hasValue("VDKV4CredentialsStored"));
    session.stopForGood(StopType::Normal, [] {});
    session.release();
}

TEST_CASE("A session whose servers never answer ends as long as those of the agent do") {
    // A minute takes 60 ms.
    Agent agent(1000);
    const auto isOver = [&] { return agent.ends > 0; };
    REQUIRE(agent.session->start());
    // Perhaps there is no network.
    CHECK_FALSE(agent.platform.runUntil(isOver, std::chrono::seconds(2)));
    agent.isOnline = true;
    CHECK(agent.platform.runUntil(isOver));
}
