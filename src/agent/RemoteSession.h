#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "application/IApplication.h"
#include "common/logging/Logger.h"
#include "common/params/MainFile.h"
#include "common/params/Params.h"
#include "session/ServiceApplication.h"
#include "system/ComponentInfo.h"

namespace solvane::unattended {

// The session that a technician has with this computer: a whole attended session inside the agent's process,
// on its main thread. What it has to know lies in "params.json", which outlives the process, so the next
// agent goes on with it.
class RemoteSession final : private common::IApplicationDelegate {
public:
    using StopType = common::AttendedStopReasonType;

    // What the session shares with the agent. All of it must outlive the session.
    struct Host {
        const common::IApplication::Arguments& arguments;
        common::ITaskScheduler& scheduler;
        common::IParams& params;
        QtCorePlatform& platform;
        std::shared_ptr<extension::EventLoopEnvironment> environment;
        common::ISafeStore& safeStore;
        common::ITaskQueue& queue;
        common::Logger& logger;
        // Whether the agent's own servers answer.
        std::function<bool()> isOnline;
    };
    struct Events {
        // It is about to begin.
        std::function<void()> starting;
        std::function<void()> running;
        std::function<void()> ended;
        // The agent of the service that a technician asked for goes on with it once this process has ended.
        std::function<void()> replaced;
    };

    RemoteSession(Host host, Events events);

    // Whether there is a session to begin, or to go on with.
    static bool hasParameters();
    // Refused while there is another one, and without parameters.
    bool start();
    // It takes its leave, and then it is over like any other.
    void stop(StopType type);
    // The same for an agent that ends: what follows is up to the next one. `done` is called once nothing of
    // the session is left to do.
    void stopForGood(StopType type, std::function<void()> done);
    // At last.
    void release();
    // Nobody goes on with the session then.
    static void forget(common::ILogger& logger);

private:
    void copyParameters(common::JsonFileParams& file) const;
    void run();
    void launch();
    void launchAgain();
    void end();
    // The same where it has stopped to begin anew.
    void giveUp();
    // One whose servers have gone for good is not to keep others out, nor updates.
    void lookForServers();
    // What becomes of a session that has stopped. It takes the place of what was planned before.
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
    // It has let go of everything; the object waits to be released.
    bool _hasStopped = false;
    // Nobody goes on with it, also if the agent ends before it has come to that.
    bool _isOver = false;
    bool _isForGood = false;
    // The number of the one that counts.
    int _plan = 0;
    std::function<void()> _done;
    // How often in a row.
    int _looksInVain = 0;
    // One that ends at once, again and again, is not to keep the servers busy.
    helper::ComponentInfo _pace{helper::ApplicationType::Attended};
    helper::ComponentInfo::Clock::time_point _launchedAt;
};

} // namespace solvane::unattended
