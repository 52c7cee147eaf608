#pragma once

#include <filesystem>
#include <future>
#include <memory>
#include <string>
#include <vector>

#include "application/Application.h"
#include "application/StartupParameters.h"
#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/Logger.h"
#include "common/tasks/ITaskScheduler.h"
#include "qt-platform/QtCorePlatform.h"
#include "system/ProcessMutex.h"

namespace common {

class LoggingSetup;

// Runs a main process, of a session or of an agent.
//
// With the parameter "RegisteredProcess", the process checker has started it: it runs the application to its
// end. Without it, it is a launcher: it registers the client, and the process checker then starts the main
// process.
class ApplicationHandler {
public:
    ApplicationHandler(std::vector<std::string> arguments, helper::ApplicationType type,
                       Application::Factory createApplication);
    ~ApplicationHandler();

    // Call it once. Returns the exit code of the process.
    int run();

private:
    int runRegistered(ITaskScheduler& scheduler, QtCorePlatform& platform, LoggingSetup& logging,
                      const std::filesystem::path& logFile);
    int runLauncher();
    void initializeScreenLibrary();
    int runApplication(ITaskScheduler& scheduler, QtCorePlatform& platform, LoggingSetup& logging);

    // A child process, which is started again for as long as the user's session lasts.
    void startLoggerProcess(QtCorePlatform& platform);
    void stopLoggerProcess();
    void handleSessionChangeEvent(SessionChangeEvent change);

    Logger _logger;
    const std::vector<std::string> _arguments;
    const Application::Factory _createApplication;
    const std::unique_ptr<ProcessMutex> _turn;
    StartupParameters _startup;
    Params& _params;
    const std::shared_ptr<extension::EventLoopEnvironment> _environment;
    // Keeps the main loop running until the application stops: the loop ends with its last queue.
    std::unique_ptr<ITaskQueue> _taskQueue;
    QtOwned<IProcess> _loggerProcess;
    std::future<void> _loggerProcessStart;
    events::IEventBus::Connection _sessionChanges;
};

} // namespace common
