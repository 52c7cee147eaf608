#pragma once

#include <filesystem>
#include <future>
#include <memory>
#include <string>
#include <vector>

#include "application/Registration.h"
#include "application/StartupParameters.h"
#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/Logger.h"
#include "common/tasks/ITaskScheduler.h"
#include "qt-platform/QtCorePlatform.h"
#include "system/ProcessMutex.h"

namespace extension {
class EventLoopEnvironment;
}

namespace common {

class LoggingSetup;

// Runs a main process: the attended service or the unattended agent.
//
// Started by the process checker ("RegisteredProcess"), it builds everything that the application needs, runs
// it to its end and takes it all down again. Started by anyone else, it registers the client, and the process
// checker then starts the process that counts.
class ApplicationHandler {
public:
    ApplicationHandler(std::vector<std::string> arguments, helper::ApplicationType type);
    ~ApplicationHandler();

    // Once. The exit code of the process.
    int run();

private:
    int runRegistered(ITaskScheduler& scheduler, QtCorePlatform& platform, LoggingSetup& logging,
                      const std::filesystem::path& logFile);
    int runLauncher();
    void initializeScreenLibrary();
    int runApplication(ITaskScheduler& scheduler, QtCorePlatform& platform, LoggingSetup& logging);
    void removeWhatIsAskedFor(bool uninstall, bool cleanup);

    // The logger process is a child that is kept alive while the user's session lasts.
    void startLoggerProcess(QtCorePlatform& platform);
    void stopLoggerProcess();
    void handleSessionChangeEvent(SessionChangeEvent change);

    Logger _logger;
    const std::vector<std::string> _arguments;
    const std::unique_ptr<ProcessMutex> _turn;
    StartupParameters _startup;
    Params& _params;
    const std::shared_ptr<extension::EventLoopEnvironment> _environment;
    // The loop ends with the last queue. This one keeps it going until the application stops it.
    std::unique_ptr<ITaskQueue> _taskQueue;
    QtOwned<IProcess> _loggerProcess;
    std::future<void> _loggerProcessStart;
    events::IEventBus::Connection _sessionChanges;
};

} // namespace common
