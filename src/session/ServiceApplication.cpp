#include "session/ServiceApplication.h"

#include <chrono>
#include <filesystem>
#include <fstream>
#include <set>
#include <utility>

#include "common/AllowedHosts.h"
#include "common/Clock.h"
#include "common/Constants.h"
#include "common/Folders.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "network/INetworkFactory.h"
#include "network/proxy/INetworkConnectivity.h"
#include "remote-control/RCApplication.h"
#include "system/AgentPrograms.h"
#include "system/ApplicationLauncher.h"
#include "system/ClientProcess.h"
#include "system/ProcessState.h"
#include "system/SystemInformation.h"
#include "text/Random.h"
#include "text/Text.h"

namespace solvane::service {

using consent::Obstacle;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace {

std::string withForwardSlashes(const std::filesystem::path& path) {
    auto text = path.string();
    std::replace(text.begin(), text.end(), '\\', '/');
    return text;
}

// The system starts a service's process checker anew after 5 s, and that one replaces this process. Elsewhere
// the user may just be signing out, which keeps the session.
constexpr std::int64_t longestTimeUnwatchedMs = 20'000, longestTimeUnwatchedOfUserMs = 5000;
constexpr std::int64_t longestFarewellMs = 20'000;
constexpr auto longestReading = std::chrono::seconds(30);
constexpr std::int64_t statusCheckMs = 200, longestWithoutSessionMs = 600'000;

// Whether the customer has to read of any.
bool tellLostFiles(ChatLog& chat) {
    using Status = common::FileTransferInfo::Status;
    bool isAnyLost = false;
    for (auto& file : chat.files()) {
        if (file.status != Status::New && file.status != Status::InProgress) continue;
        file.status = Status::Failed;
        file.problem = common::FileProblem::Lost;
        chat.add({file, false});
        isAnyLost = true;
    }
    if (!isAnyLost) return false;
    chat.add(SystemMessage{common::util::getCurrentTimeMillis(),
                           common::util::generateUuid(),
                           common::SystemMessageType::Alert,
                           common::SystemMessage::SessionEnded,
                           {}});
    return true;
}

} // namespace

ServiceApplication::ServiceApplication(Arguments arguments, common::ITaskScheduler& scheduler,
                                       common::IParams& params, QtCorePlatform& platform,
                                       const std::shared_ptr<extension::EventLoopEnvironment>& environment,
                                       common::ISafeStore& safeStore,
                                       std::unique_ptr<common::IConnectionController> connectionController,
                                       SessionHost host)
    : Application(std::move(arguments), params),
      _scheduler(scheduler),
      _platform(platform),
      _taskQueue(scheduler.createTaskQueue("ServiceApplication")),
      _sessionParams(params, host),
      _diagnosedParams(params),
      _answers(params, common::SessionStore::Content::Answers),
      _chat(params, common::SessionStore::Content::Chat),
      _rights(_answers.content(), _sessionParams.hasCustomer()),
      _ipcController(createIpcController(scheduler, &platform, helper::toString(ApplicationType::Attended))),
      _processManager(interprocess::IProcessManager::create(*_ipcController, params, scheduler)),
      _fileManager(_sessionParams.getFileTransferUrl(), platform, scheduler),
      _session(scheduler, std::move(connectionController), _sessionParams, _rights, _answers.content(),
               _chat.content(), *_ipcController, _fileManager),
      _logSender(*environment, params, scheduler.createTaskQueue("DirectFoundationLogSender")),
      _rcController(_session, [this](const IpcMessage& message) { sendToRemoteControl(message); }),
      _customersWindows(_rights, *_taskQueue),
      _uiController(*_ipcController, _session, _rights, platform.getProxyAuthenticator()->connectivity()),
      _diagnostics(_session, _rights, _diagnosedParams, *_ipcController, _fileManager,
                   [this](const IpcMessage& message) { sendToRemoteControl(message); }),
      _elevation(_session, _rights, params, scheduler, [this] { return _unattendedInstaller.isUnderWay(); }),
      _ctrlAltDel(params, _rights, scheduler),
      _systemInfo(scheduler.createTaskQueue("SystemInfo"), _session, _rights),
      _rebootController(*_ipcController, _session, _rights, params),
      _loginController(_session, _rights, safeStore, params, scheduler),
      _unattendedInstaller(_session, _rights, *_ipcController, params, _answers.content(), platform,
                           scheduler, [this] { return _elevation.isUnderWay(); }),
      _clientDesktop(_session),
      _crashCollector(params),
      _processCheckerEnd(scheduler.mainLoop(), [this] { onProcessCheckerLost(); }) {
    _processManager->start({});
    reportStart();
    setProxyHandlers(*environment->networkFactory()->GetNetworkConnectivity());
    addMessages();
    // From the command line to where the next start finds it.
    if (const auto pin = _sessionParams.getPinCode(); !pin.empty()) _sessionParams.setPinCode(pin);
    _session.addObserver(this);
}

ServiceApplication::~ServiceApplication() {
    _platform.setProxyCredentialsRequestHandler({});
    _taskQueue->finish([] {}, true);
    _session.removeObserver(this);
    _ipcController->removeObserver(this);
    _processManager->stop();
    _fileManager.stop();
    _session.stop();
    _ipcController->stop();
}

void ServiceApplication::reportStart() {
    using namespace common::metrics;
    const SystemInformation system;
    _metrics.report({tags::healthServiceStarting,
                     {{names::version, common::clientVersion},
                      {names::serviceMode, _params.getBool(param::Service, false)},
                      {names::serviceName, _params.getValue(param::ServiceName)},
                      {names::installationId, _params.getValue(param::InstallationId)},
                      {names::hostName, _params.getValue(param::HostName)},
                      {names::osName, text::toUtf8(system.getOsName())},
                      {names::osVersion, text::toUtf8(system.getOsVersion())},
                      {names::language, _params.getValue(param::Lang)},
                      {names::workingPath, withForwardSlashes(common::util::getCurrentDirectory())},
                      {names::appdataFolder, withForwardSlashes(common::util::getAppDataFolder())}}});
    _logger.info("params: '%s'", _params.maskedDump().c_str());
}

// `ownConnectivity` is the direct log sender's. All others use the platform's.
void ServiceApplication::setProxyHandlers(network::INetworkConnectivity& ownConnectivity) {
    // The customer enters them once, for both ways to the network.
    ownConnectivity.SetProxyPasswords(_platform.getProxyAuthenticator()->connectivity()->GetProxyPasswords());
    // Called on a Qt thread.
    _platform.setProxyCredentialsRequestHandler([this](const std::string& proxy) {
        _taskQueue->push([this, proxy] {
            // It asks by itself.
            if (_initializer) return;
            _ipcController->send(
                ApplicationType::AttendedUi,
                persistence::json_serialize(ProxyPasswordRequest{proxy, proxyQuestionOrigin}));
        });
    });
}

void ServiceApplication::addMessages() {
    constexpr auto ui = ApplicationType::AttendedUi;
    _messages.on<QuestionsOnScreen>(
        ui, [this](const QuestionsOnScreen& questions) { _customersWindows.onQuestions(questions.areOpen); });
    _messages.on<SetTextClipboardResponse>(ui, [this](const SetTextClipboardResponse& answer) {
        if (answer.forcePaste) _session.forcePaste();
    });

    _messages.on<UnattendedPermissionResponse>(ui, [this](const UnattendedPermissionResponse& answer) {
        _unattendedInstaller.unattendedPermissionAnswer(answer);
    });
    // An agent is there for the computer, and hears it from that.
    if (_sessionParams.hasCustomer())
        _messages.on<RebootByUser>(ui, [this](const RebootByUser&) { _rebootController.onRebootByUser(); });

    answerQuestionsForVersion(_messages, *_ipcController);
    constexpr auto processChecker = ApplicationType::ProcessChecker;
    _messages.on<QuitRequest>(processChecker, [this](const QuitRequest&) {
        _taskQueue->push(
            [this] { _session.stopSession(common::AttendedStopReasonType::ProcessCheckerInitiatedStop); });
    });

    addRemoteControlReports();
}

// The customer has ended the session, and the process before this one has not come to its goodbye.
void ServiceApplication::takeLeave(bool hasSession) {
    _logger.info("The customer has ended this session");
    // The link says it once it is there, but not for ever.
    _taskQueue->push([this] { _session.stopSession(common::AttendedStopReasonType::CustomerClose); },
                     hasSession ? longestFarewellMs : 0);
    if (hasSession) _session.startSession();
}

bool ServiceApplication::start() {
    if (!_ipcController->start()) _logger.error("unable to start ipc server");
    _ipcController->addObserver(this);
    _ipcController->connectToService(helper::toString(ApplicationType::ProcessChecker), {});
    const auto processChecker = static_cast<DWORD>(_params.getInt(param::ParentProcessId, 0));
    if (processChecker != 0 && !_processCheckerEnd.follow(processChecker)) onProcessCheckerLost();
    // Whatever else stands in the file is no way back: the service is asked for one.
    const bool hasSession =
        common::isServiceAddress(_sessionParams.getWebsocketUrl()) && !_sessionParams.getSessionId().empty();
    if (_rights.stands(Obstacle::Ended)) {
        takeLeave(hasSession);
    } else if (hasSession) {
        _session.startSession();
    } else {
        initSession();
    }
    // The agent's crashes before this session are none of its own.
    if (_sessionParams.isSessionFromUA()) {
        _params.hasValue(param::CrashCount) ? _crashCollector.loadCrashCount()
                                            : _crashCollector.storeCrashCount();
    }
    // Where the clean-up after the main loop looks for it.
    if (_params.hasValue(param::NoDel)) _params.setBool(param::NoDel, true);
    return true;
}

void ServiceApplication::initSession() {
    constexpr int created = 201;
    _initializer = std::make_unique<SessionInitializer>(
        _platform, *_ipcController, _scheduler.createTaskQueue("SessionInitializer"),
        [this] { _session.notify(&ISessionControllerClient::onSessionControllerConnecting, false); });
    const bool isRequested = _initializer->requestSessionParameters(
        _sessionParams.getWebsiteUrl(), _sessionParams.getPinCode(),
        [this](int status, const std::string& websocketUrl, const std::string& sessionId) {
            if (status != created) return onNoSession();
            _sessionParams.setWebsocketUrl(websocketUrl);
            _sessionParams.setSessionId(sessionId);
            _session.startSession();
        });
    if (!isRequested) onNoSession();
}

// Started again, it would fail again, for ever. The customer reads why, and closes the client.
void ServiceApplication::onNoSession() {
    _logger.fatal("Init session failed.");
    if (_sessionParams.isSessionFromUA())
        return _session.stopSession(common::AttendedStopReasonType::InitFailed);
    _platform.getProxyAuthenticator()->connectivity()->SetHindrance(network::Hindrance::SupportKey);
    _session.notify(&ISessionControllerClient::onSessionControllerConnecting, false);
    _taskQueue->push([this] { _session.stopSession(common::AttendedStopReasonType::CustomerClose); },
                     longestWithoutSessionMs);
}

// Called on the Qt thread.
void ServiceApplication::onLocalSocketMessage(const std::string& error) {
    _taskQueue->push([this, error] {
        // The technician reads it, and whoever knows the number can enter the session in the customer's
        // place.
        _session.eventBlockSendingFailed("Error occured with logger process. Error: " + error +
                                         " SessionId: ***");
        if (const auto records = _logSender.buildRecordsJson(error); !records.empty())
            _logSender.sendEvents(records);
    });
}

void ServiceApplication::onIpcListening(const std::string&) {
    // Elsewhere the process checker keeps the user interface.
    if (!_sessionParams.isSessionFromUA() || _rights.stands(Obstacle::Ended)) return;
    using interprocess::IProcessManager;
    _processManager->addApplication({{ApplicationType::AttendedUi, IProcessManager::RunAs::UserSession,
                                      IProcessManager::UserType::User}});
}

void ServiceApplication::onIpcClientMessageReceived(const ApplicationType& from, const std::string& json) {
    _messages.handle(from, json, _logger);
}

// Each acceptance by the service brings a new one.
void ServiceApplication::createRemoteControlApplication() {
    if (_isQuitting) return;
    // The former one goes first: two would share a screen and a window class. Its media session goes with it.
    if (std::exchange(_remoteControl, nullptr)) _session.resetMediaConnection();
    _remoteControl = std::make_shared<rc::RCApplication>(_arguments, _scheduler, _diagnosedParams, _rights);
    _remoteControl->setDelegate(this);
    if (!_remoteControl->start()) {
        _logger.fatal("Rc application init failed.");
        return _session.reportFatalError({FatalError::Type::InitFailed, FatalError::Component::RemoteControl,
                                          FatalError::RequiredAction::Restart,
                                          "Something went wrong initializing application, restart."});
    }
    _rcController.startRemoteControl();
}

void ServiceApplication::sendToRemoteControl(const IpcMessage& message) {
    if (_remoteControl) _remoteControl->onIpcMessage(persistence::json_serialize(message));
}

void ServiceApplication::sendMessage(ApplicationType from, ApplicationType to, const std::string& json) {
    // The process has one name as a session, and in the agent another one as a whole.
    const auto own = static_cast<ApplicationType>(_sessionParams.getApplicationType());
    if (to == ApplicationType::Attended || to == own) return _messages.handle(from, json, _logger);
    _ipcController->send(to, json);
}

// The goodbye may take its time. Nothing is shown meanwhile.
void ServiceApplication::onSessionControllerStopping(const StopReason&) {
    endRemoteControl();
}

void ServiceApplication::endRemoteControl() {
    _isQuitting = true;
    sendToRemoteControl(StopRemoteControl{});
}

// Nobody is left who would start again what crashes.
void ServiceApplication::onProcessCheckerLost() {
    _logger.warning("The process checker has gone");
    _taskQueue->push(
        [this] { _session.stopSession(common::AttendedStopReasonType::ProcessCheckerInitiatedStop); },
        _sessionParams.isService() ? longestTimeUnwatchedMs : longestTimeUnwatchedOfUserMs);
}

// Who ends a session reads before that its files will be lost. The customer reads it now, and then closes the
// windows.
void ServiceApplication::onSessionControllerDone(const StopReason& reason) {
    using Clock = std::chrono::steady_clock;
    bool isRead = false;
    if (reason.type == common::AttendedStopReasonType::TechnicianClose && _sessionParams.hasCustomer()) {
        _rights.set(Obstacle::NobodyHelps, true);
        _fileManager.stop();
        isRead = tellLostFiles(_session.chat());
    }
    const auto end = Clock::now() + (isRead ? longestReading : Clock::duration::zero());
    _taskQueue->push(
        [this, reason, end](bool& runAgain, std::uint32_t) {
            runAgain = Clock::now() < end && !_rights.stands(Obstacle::Ended);
            if (!runAgain) quit(reason);
        },
        isRead ? statusCheckMs : 0);
}

void ServiceApplication::quit(StopReason reason) {
    using Type = common::AttendedStopReasonType;
    // The goodbye has taken seconds, in which the customer could still say no to a restart. The next process
    // goes on, or takes its leave.
    _rights.heed();
    const bool isDoubted =
        _rights.isRefused() || _rights.stands(Obstacle::Asked) || _rights.stands(Obstacle::QuestionOpen);
    if (reason.type == common::AttendedStopReasonType::AgentRebootRequest && isDoubted)
        reason = StopReason(common::AttendedStopReasonType::RcFailed);
    const auto* const name = common::toString(reason.type);
    _logger.info("Quit with reason: %s", name);
    _processCheckerEnd.follow(common::wts::noProcess);
    // An agent's process checker keeps the agent, and has to know only of the computer's end. A restart that
    // a technician asks for is none yet: an open document can prevent it, and nobody would start the agent
    // again.
    const bool isMatterOfChecker =
        _sessionParams.isSessionFromUA() ? reason.type == Type::CustomerReboot : reason.notifyProcessChecker;
    if (isMatterOfChecker) {
        _ipcController->sendSync(
            ApplicationType::ProcessChecker,
            persistence::json_serialize(QuitRequest{reason.finalQuit, reason.uninstallNecessary}));
    }
    if (!_ipcController->sendSync(ApplicationType::AttendedUi,
                                  persistence::json_serialize(QuitRequest{true, false}))) {
        _logger.debug("UI wasn't running while quitting ServiceApplication");
    }
    endRemoteControl();
    _metrics.report({common::metrics::tags::healthServiceQuitRequested, {{"reason", name}}});
    if (reason.sendCrashCount) _crashCollector.sendCrashCount();
    _taskQueue->finish([this, reason] { finish(reason); }, true);
}

void ServiceApplication::finish(const StopReason& reason) {
    _logger.debug("Finish task queue");
    const bool isRestarting =
        reason.type == common::AttendedStopReasonType::AgentRebootRequest && _rebootController.reboot();
    _fileManager.stop();
    _session.stop();
    if (_initializer) _initializer->stop();
    _processManager->stop();
    _logger.trace("stop ipc");
    _ipcController->stop();
    _logger.info("over and out");
    // The agent decides what becomes of its process.
    if (_sessionParams.isSessionFromUA()) return tellAgent(reason, isRestarting);
    if (reason.cleanupNecessary) {
        _needsCleanup = true;
        _params.setBool(param::SessionEnded, true);
        common::SessionStore::remove();
        consent::CustomersWord::forgetAll();
    }
    _scheduler.stop();
}

void ServiceApplication::tellAgent(const StopReason& reason, bool isRestarting) {
    if (!hasDelegate()) return;
    delegate()->applicationStopped();
    if (reason.type == common::AttendedStopReasonType::RestartAsService)
        return delegate()->applicationReplaced();
    if (reason.uninstallNecessary) return delegate()->applicationFinished();
    // A restart that did not come about must not leave a computer whose session never ends.
    const bool hasFailed = reason.type == common::AttendedStopReasonType::AgentRebootRequest && !isRestarting;
    if (!reason.finalQuit || hasFailed) delegate()->applicationRestartNeeded();
}

} // namespace solvane::service
