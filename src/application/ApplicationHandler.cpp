#include "application/ApplicationHandler.h"

#include <chrono>
#include <utility>

#include "application/PrivateStart.h"
#include "application/Registration.h"
#include "common/logging/FileSink.h"
#include "common/params/CommandLineParams.h"
#include "common/params/Parameters.h"
#include "common/tasks/AsioMainLoop.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "connection/IConnectionController.h"
#include "network/EventLoopEnvironment.h"
#include "screen/runtime/LogWriter.h"
#include "screen/runtime/Runtime.h"
#include "surroundings/Surroundings.h"
#include "system/ApplicationLauncher.h"
#include "system/Cleanup.h"
#include "system/CrashHandler.h"
#include "system/CredentialStorage.h"
#include "system/ISafeStore.h"
#include "telemetry/LoggingSetup.h"
#include "text/Text.h"

namespace common {
namespace {

constexpr auto schedulerPeriod = std::chrono::milliseconds(10);
// The logger process sends its last events before it ends.
constexpr auto loggerProcessEndMs = 10'000;

// Whether a user has clicked the program of a session. The client's own processes start it with parameters.
bool isClicked(const std::vector<std::string>& arguments, helper::ApplicationType type) {
    const CommandLineParams params(arguments);
    return type == helper::ApplicationType::Attended && !params.hasValue(param::RegisteredProcess) &&
           !params.hasValue(param::starterpid);
}

} // namespace

ApplicationHandler::ApplicationHandler(std::vector<std::string> arguments, helper::ApplicationType type,
                                       Application::Factory createApplication)
    : _logger("ApplicationHandler"),
      _arguments(std::move(arguments)),
      _createApplication(std::move(createApplication)),
      _turn(isClicked(_arguments, type) ? takeLauncherTurn() : nullptr),
      _startup(_arguments, type, _logger),
      _params(*_startup.params),
      _environment(std::make_shared<extension::EventLoopEnvironment>()) {
    _sessionChanges = events::subscribeWithLast<events::LogonSessionChangeEvent>(
        [this](const auto& event) { handleSessionChangeEvent(event.change); });
}

ApplicationHandler::~ApplicationHandler() = default;

int ApplicationHandler::run() {
    // Each one is destroyed before what it uses.
    credentialstorage::CredentialStorage credentialStorage;
    const auto network = _environment->asyncService();
    const std::shared_ptr<boost::asio::io_context> eventLoop(network, &network->IoContext());
    const std::shared_ptr<ITaskScheduler> scheduler =
        TaskSchedulerWin::create(std::make_unique<Logger>("TaskScheduler"), schedulerPeriod,
                                 std::make_unique<AsioMainLoop>(eventLoop));
    _taskQueue = scheduler->createTaskQueue("ApplicationHandler");
    QtCorePlatform platform(scheduler.get(), &credentialStorage, _arguments.front());

    LoggingSetup logging(_startup.processName, _params);
    const bool isService = _params.hasValue(param::Service);
    const auto logFile = addFileSink(_arguments.front(), isService ? L"srv" : L"");
    logging.addLoggerProcessSink(platform);
    _logger.info("application installation id: '%s'", _params.getValue(param::InstallationId).c_str());

    // A parameter of this process alone: a file would say the same to the next one.
    const bool isRegistered = CommandLineParams(_arguments).getBool(param::RegisteredProcess, false);
    return isRegistered ? runRegistered(*scheduler, platform, logging, logFile) : runLauncher();
}

int ApplicationHandler::runLauncher() {
    auto result = AppHandlerExitCode::Success;
    if (_params.hasValue(param::delsvc)) {
        // The process checker removes the service, and the clean-up removes the files.
        _logger.info("Unregister application.");
    } else {
        if (!_params.getBool(param::regsvc, false) || _startup.type != helper::ApplicationType::Attended)
            _logger.info("Unload application.");
        result = registerApplication(_params, _logger);
    }
    Logger::shutdown();
    return static_cast<int>(result);
}

int ApplicationHandler::runRegistered(ITaskScheduler& scheduler, QtCorePlatform& platform,
                                      LoggingSetup& logging, const std::filesystem::path& logFile) {
    startLoggerProcess(platform);
    initializeScreenLibrary();
    SetupCrashHandler(_params, _startup.processName,
                      {{_startup.fileName, (_startup.workFolder / _startup.fileName).string()},
                       {logFile.filename().string(), logFile.string()}});

    const int result = runApplication(scheduler, platform, logging);

    QDMSetLogger(nullptr);
    QDMDeinit();
    _logger.info("Stop Logger");
    Logger::shutdown();
    stopLoggerProcess();
    return result;
}

void ApplicationHandler::initializeScreenLibrary() {
    _logger.info("Initializing runtime");
    if (!QDMInit(L"Veyradesk Remote Support", L"Veyradesk", L"Veyradesk", 1, 0, 0, 0, 0)) {
        _logger.error("QDMInit failed!");
    }
    _logger.info("Initializing runtime logger");
    if (!rc::initLogWrapper(_logger.level())) _logger.error("Log wrapper init failed!");
}

int ApplicationHandler::runApplication(ITaskScheduler& scheduler, QtCorePlatform& platform,
                                       LoggingSetup& logging) {
    const auto safeStore = createSafeStore(_params);
    auto connectionController = surroundings::createServersLink(_logger, scheduler, platform, _startup.type);

    const auto application = _createApplication(scheduler, _params, platform, _environment, *safeStore,
                                                std::move(connectionController));
    logging.messageEngine()->setMessageHandler(application.get());
    int result = 1;
    if (application->start()) {
        result = scheduler.run();
        application->finishStopping();
        _logger.info(application->needsCleanup() ? "Cleanup files" : "No need to cleanup");
        if (application->needsCleanup())
            util::cleanUpApplicationFiles(_params, _startup.type != helper::ApplicationType::Attended);
    }
    logging.messageEngine()->setMessageHandler(nullptr);
    return result;
}

void ApplicationHandler::startLoggerProcess(QtCorePlatform& platform) {
    _logger.info("Start Logger Process");
    std::vector<std::wstring> arguments;
    const param::Parameter* const told[] = {&param::HostId, &param::SessionType, &param::InstallationId,
                                            &param::DeviceId, &param::LogLevel};
    for (const auto* const parameter : told) {
        arguments.push_back(text::toWide(std::string("-") + parameter->name));
        arguments.push_back(text::toWide(CommandLineParams::argumentFor(*parameter, _params)));
    }
    constexpr auto type = helper::ApplicationType::LoggerProcess;
    const auto path = text::toWide(helper::getApplicationPath(type).string());
    _loggerProcess = platform.createProcess(IProcess::ProcessType::Attached, path, {}, arguments);
    // The check of the signature reads two programs whole, which takes time.
    _loggerProcessStart = std::async(std::launch::async, [process = _loggerProcess.get()] {
        if (helper::verifyApplicationCert(type)) process->startProcess(true);
    });
}

// Without this order the logger process would be started again. Qt has to run until it has ended.
void ApplicationHandler::stopLoggerProcess() {
    if (!_loggerProcess) return;
    _loggerProcessStart.wait();
    _loggerProcess->setKeepAlive(false);
    _loggerProcess->terminateProcess();
    if (!_loggerProcess->waitForFinished(loggerProcessEndMs)) _loggerProcess->killProcess();
    _loggerProcess.reset();
}

void ApplicationHandler::handleSessionChangeEvent(SessionChangeEvent change) {
    _logger.info("handleSessionChangeEvent: %s", toString(change));
    if (!_loggerProcess) return;
    _loggerProcessStart.wait();
    switch (change) {
        case SessionChangeEvent::SignedOut:
        case SessionChangeEvent::ChangeSession:
        case SessionChangeEvent::PrepareToShutdown:
            _loggerProcess->setKeepAlive(false);
            break;
        case SessionChangeEvent::ShutdownCancelled:
            _loggerProcess->setKeepAlive(true);
            break;
        default:
            break;
    }
}

} // namespace common
