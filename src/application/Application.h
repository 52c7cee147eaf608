#pragma once

#include <functional>
#include <memory>
#include <string>

#include "common/events/Delegate.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "connection/IConnectionController.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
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

// The application object of a main process. The start-up driver creates and starts it, and asks it after the
// main loop whether the client's files are to be removed.
class Application : public ILocalSocketMessageHandler, public Delegate<IApplicationDelegate> {
public:
    using Factory = std::function<std::unique_ptr<Application>(
        ITaskScheduler&, IParams&, QtCorePlatform&, const std::shared_ptr<extension::EventLoopEnvironment>&,
        ISafeStore&, std::unique_ptr<IConnectionController>)>;

    explicit Application(IParams& params) : _params(params) {}

    // False when the process could not start; its main loop is then not entered.
    virtual bool start() = 0;
    // Called after the main loop, which ends without warning when the user signs out. Ends what is still
    // under way.
    virtual void finishStopping() {}
    bool needsCleanup() const { return _needsCleanup; }
    void onLocalSocketMessage(const std::string&) override {}

protected:
    // The process checker takes a main process that does not answer for one that hangs.
    static void answerQuestionsForVersion(interprocess::IpcMessageHandlers& messages,
                                          interprocess::IIpcController& links);

    IParams& _params;
    bool _needsCleanup = false;
};

} // namespace common
