#pragma once

#include <functional>
#include <memory>

#include "application/Application.h"
#include "common/logging/Logger.h"
#include "common/params/MainFile.h"
#include "common/params/Params.h"
#include "session/ServiceApplication.h"
#include "system/ComponentInfo.h"

namespace solvane::unattended {

// A technician's session with this computer, which runs inside the agent's process, on its main thread. Its
// parameters lie in "params.json". If the agent ends during the session, the next agent goes on with it.
class RemoteSession final : private common::IApplicationDelegate {
public:
    using StopType = common::AttendedStopReasonType;

    // What the session uses of the agent. All of it must outlive the session.
    struct Host {
        common::ITaskScheduler& scheduler;
        common::IParams& params;
        QtCorePlatform& platform;
        std::shared_ptr<extension::EventLoopEnvironment> environment;
        common::ISafeStore& safeStore;
        common::ITaskQueue& queue;
        common::Logger& logger;
        // Whether the agent is linked to its servers.
        std::function<bool()> isOnline;
    };
    struct Events {
        std::function<void()> starting;
        std::function<void()> running;
        std::function<void()> ended;
        // The agent has become a Windows service. Its new process goes on with the session when this one
        // ends.
        std::function<void()> replaced;
    };

    RemoteSession(Host host, Events events);

    // Whether "params.json" is there.
    static bool hasParameters();
    // False without parameters, or if a session is running.
    bool start();
    // Ends the session.
    void stop(StopType type);
    // Stops the session because the agent ends. The next agent may go on with it. Calls `done` when it has
    // stopped.
    void stopForGood(StopType type, std::function<void()> done);
    // The last call, after stopForGood.
    void release();
    // Removes the session's files, so that no agent goes on with it.
    static void forget(common::ILogger& logger);

private:
    void copyParameters(common::JsonFileParams& file) const;
    void run();
    void launch();
    void launchAgain();
    void end();
    // Ends a session that has stopped in order to start again.
    void giveUp();
    // Called every minute. Ends a session whose servers have been away for ten minutes: it would keep out
    // other technicians, and updates.
    void lookForServers();
    // Does this next with a session that has stopped, instead of what was planned before.
    void plan(std::function<void()> step, std::int64_t delayMs = 0);
    void push(std::function<void()> task, std::int64_t delayMs = 0);

    // IApplicationDelegate
    void applicationStopped() override;
    void applicationFinished() override;
    void applicationReplaced() override;
    void applicationRestartNeeded() override;

    const Host _host;
    const Events _events;
    std::unique_ptr<common::Params> _params;
    std::unique_ptr<service::ServiceApplication> _application;
    // The session has stopped, and `_application` can be destroyed.
    bool _hasStopped = false;
    // The session is not to be continued, even if the agent ends before it has removed the files.
    bool _isOver = false;
    bool _isForGood = false;
    // The number of the latest plan. The others are void.
    int _plan = 0;
    std::function<void()> _done;
    // For how many minutes the session's servers have been away.
    int _looksInVain = 0;
    // Makes pauses between the starts of a session that crashes again and again.
    helper::ComponentInfo _pace{helper::ApplicationType::Attended};
    helper::ComponentInfo::Clock::time_point _launchedAt;
};

} // namespace solvane::unattended
