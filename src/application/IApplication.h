#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "common/events/Delegate.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "connection/IConnectionController.h"
#include "network/EventLoopEnvironment.h"
#include "qt-platform/QtCorePlatform.h"
#include "system/ApplicationType.h"
#include "system/ISafeStore.h"
#include "telemetry/LocalSocketMessageEngine.h"

namespace common {

// The owner of an application: it does what the application can't do itself.
class IApplicationDelegate {
public:
    virtual ~IApplicationDelegate() = default;

    // The application has ended. One of the next three calls may follow.
    virtual void applicationStopped() {}
    // The application's work is done.
    virtual void applicationFinished() {}
    // Another process goes on with the application's work once this one has ended.
    virtual void applicationReplaced() {}
    // The application is to be created again.
    virtual void applicationRestartNeeded() {}
    // A message for another process, which the owner passes on.
    virtual void sendMessage(helper::ApplicationType /*sender*/, helper::ApplicationType /*target*/,
                             const std::string& /*message*/) {}
};

// The application object of one process. The start-up driver creates and starts it, and asks it after the
// main loop whether anything has to be removed.
class IApplication : public ILocalSocketMessageHandler, public Delegate<IApplicationDelegate> {
public:
    using Arguments = std::vector<std::string>;

    // False when the process could not start; its main loop is then not entered.
    virtual bool start() = 0;
    // Called after the main loop, which ends without warning when the user signs out. Ends what is still
    // under way.
    virtual void finishStopping() {}
    virtual bool needsUninstall() const = 0;
    virtual bool needsCleanup() const = 0;

    using Factory = std::function<std::unique_ptr<IApplication>(
        const Arguments&, ITaskScheduler&, IParams&, QtCorePlatform&,
        const std::shared_ptr<extension::EventLoopEnvironment>&, ISafeStore&,
        std::unique_ptr<IConnectionController>)>;
};

} // namespace common
