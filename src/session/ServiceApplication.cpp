#include "session/ServiceApplication.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <utility>

#include "common/AllowedHosts.h"
#include "common/Constants.h"
#include "common/Folders.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"
#include "network/INetworkFactory.h"
#include "network/proxy/INetworkConnectivity.h"
#include "remote-control/RCApplication.h"
#include "surroundings/Surroundings.h"
#include "system/ApplicationLauncher.h"
#include "system/ClientProcess.h"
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

constexpr std::int64_t longestFarewellMs = 20'000;
constexpr auto longestReading = std::chrono::seconds(30);
constexpr std::int64_t statusCheckMs = 200, longestWithoutSessionMs = 600'000;

} // namespace

ServiceApplication::ServiceApplication(common::ITaskScheduler& scheduler, common::IParams& params,
                                       QtCorePlatform& platform,
                                       const std::shared_ptr<extension::EventLoopEnvironment>& environment,
                                       common::ISafeStore& safeStore,
                                       std::unique_ptr<common::IConnectionController> connectionController,
                                       SessionHost host)
    : Application(params),
      _scheduler(scheduler),
      _platform(platform),
      _taskQueue(scheduler.createTaskQueue("ServiceApplication")),
      _sessionParams(params, host),
      _diagnosedParams(params),
      _answers(params, common::SessionStore::Content::Answers),
      _chat(params, common::SessionStore::Content::Chat),
      _rights(_answers.content(), _sessionParams.hasCustomer()),
      _ipcController(surroundings::createLinks(helper::toString(ApplicationType::Attended), params, scheduler,
                                               &platform)),
      _processManager(interprocess::IProcessManager::create(*_ipcController, params, scheduler)),
      _fileManager(params.getValue(param::FileTransferUrl), platform, scheduler),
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
      _crashCollector(params) {
    _processManager->start({});
    reportStart();
    setProxyHandlers(*environment->networkFactory()->GetNetworkConnectivity());
    addMessages();
    // The PIN may come from the command line. The next start finds it in the file.
    if (const auto pin = _params.getValue(param::PinCode); !pin.empty())
        _params.setValue(param::PinCode, pin);
    // The logs go out under a company's name, and a customer's own client has none.
    if (!_params.hasValue(param::CompanyId))
        _params.setValue(param::CompanyId, common::util::generateRandomString(10));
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
                      {names::serviceMode, int{_params.getBool(param::Service, false)}},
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

// `ownConnectivity` belongs to the direct log sender. Everything else uses the platform's.
void ServiceApplication::setProxyHandlers(network::INetworkConnectivity& ownConnectivity) {
    // The customer enters a password only once for both.
    ownConnectivity.SetProxyPasswords(_platform.getProxyAuthenticator()->connectivity()->GetProxyPasswords());
    // Called on a Qt thread.
    _platform.setProxyCredentialsRequestHandler([this](const std::string& proxy) {
        _taskQueue->push([this, proxy] {
            // Before the session, the initializer asks the customer itself.
            if (_sessionParams.getWebsocketUrl().empty()) return;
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
    // Without a customer, the agent itself hears of the restart.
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

// The customer has ended the session, and the former process has ended before it could tell the servers.
void ServiceApplication::takeLeave(bool hasSession) {
    _logger.info("The customer has ended this session");
    // The servers hear it as soon as there is a link. The process does not wait for that for ever.
    _taskQueue->push([this] { _session.stopSession(common::AttendedStopReasonType::CustomerClose); },
                     hasSession ? longestFarewellMs : 0);
    if (hasSession) _session.startSession();
}

bool ServiceApplication::start() {
    if (!_ipcController->start()) _logger.error("unable to start ipc server");
    _ipcController->addObserver(this);
    _ipcController->connectToService(helper::toString(ApplicationType::ProcessChecker));
    // Without a valid address and an id, the servers are asked for the session.
    const bool hasSession =
        common::isServiceAddress(_sessionParams.getWebsocketUrl()) && !_sessionParams.getSessionId().empty();
    if (_rights.stands(Obstacle::Ended)) {
        takeLeave(hasSession);
    } else if (hasSession) {
        _session.startSession();
    } else {
        initSession();
    }
    // The agent may have crashed before this session.
    if (_sessionParams.isSessionFromUA()) {
        _params.hasValue(param::CrashCount) ? _crashCollector.loadCrashCount()
                                            : _crashCollector.storeCrashCount();
    }
    // The clean-up after the main loop reads the parameter from the file.
    if (_params.hasValue(param::NoDel)) _params.setBool(param::NoDel, true);
    return true;
}

void ServiceApplication::initSession() {
    _initializer = std::make_unique<SessionInitializer>(
        _platform, *_ipcController, _scheduler.createTaskQueue("SessionInitializer"),
        [this] { _session.notify(&ISessionControllerClient::onSessionControllerConnecting, false); });
    const bool isRequested = _initializer->requestSessionParameters(
        _params.getValue(param::WebsiteUrl), _params.getValue(param::PinCode),
        [this](const std::string& websocketUrl, const std::string& sessionId) {
            if (sessionId.empty()) return onNoSession();
            _sessionParams.setWebsocketUrl(websocketUrl);
            _sessionParams.setSessionId(sessionId);
            _session.startSession();
        });
    if (!isRequested) onNoSession();
}

// A new process would fail again. The customer reads why, and closes the client.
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
        // The technician reads this message. With the session's number they could pass for the customer.
        _session.eventBlockSendingFailed("Error occured with logger process. Error: " + error +
                                         " SessionId: ***");
        _logSender.send(error);
    });
}

void ServiceApplication::onIpcListening(const std::string&) {
    // Outside of an agent, the process checker starts the windows.
    if (!_sessionParams.isSessionFromUA() || _rights.stands(Obstacle::Ended)) return;
    using interprocess::IProcessManager;
    _processManager->addApplication({{ApplicationType::AttendedUi, IProcessManager::RunAs::UserSession,
                                      IProcessManager::UserType::User}});
}

// Windows starts only a service's process checker again. Without one, the customer's windows would stay away
// after a crash, and the customer could not end the session.
void ServiceApplication::onIpcClientDisconnected(const std::string& name) {
    if (name != helper::toString(ApplicationType::ProcessChecker) || _sessionParams.isService()) return;
    common::wts::StartedProcess started;
    helper::sendRequestLaunchApplication(
        common::wts::noSession, ApplicationType::ProcessChecker,
        {L"-ApplicationType", std::to_wstring(_params.getInt(param::ApplicationType, 0))},
        helper::LaunchMode::Child, started);
}

void ServiceApplication::onIpcClientMessageReceived(const ApplicationType& from, const std::string& json) {
    _messages.handle(from, json, _logger);
}

// Each new link brings a new remote control.
void ServiceApplication::createRemoteControlApplication() {
    if (_isQuitting) return;
    // The former remote control has to end first: two would share a screen and a window class.
    if (std::exchange(_remoteControl, nullptr)) _session.resetMediaConnection();
    _remoteControl = std::make_shared<rc::RCApplication>(_scheduler, _diagnosedParams, _rights);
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
    // An agent's process has a name of its own, and its session the name Attended.
    const auto own = static_cast<ApplicationType>(_params.getInt(param::ApplicationType, 0));
    if (to == ApplicationType::Attended || to == own) return _messages.handle(from, json, _logger);
    _ipcController->send(to, json);
}

// The last message may take seconds. The technician must not see the screen meanwhile.
void ServiceApplication::onSessionControllerStopping(const StopReason&) {
    endRemoteControl();
}

void ServiceApplication::endRemoteControl() {
    _isQuitting = true;
    sendToRemoteControl(StopRemoteControl{});
}

// A technician who ends the session reads first that unfinished files are lost. The customer reads it only
// now, so the windows stay open for a moment.
void ServiceApplication::onSessionControllerDone(const StopReason& reason) {
    using Clock = std::chrono::steady_clock;
    bool isRead = false;
    if (reason.type == common::AttendedStopReasonType::TechnicianClose && _sessionParams.hasCustomer()) {
        _rights.set(Obstacle::NobodyHelps, true);
        isRead = _session.files().loseUnfinished();
    }
    if (isRead) {
        _session.chat().add(
            ChatLog::noticeNow(common::SystemMessageType::Alert, common::SystemMessage::SessionEnded));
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
    // The last message has taken seconds, in which the customer could still say no to a restart. Then the
    // next process goes on with the session, or ends it.
    _rights.readWord();
    const bool isDoubted =
        _rights.isRefused() || _rights.stands(Obstacle::Asked) || _rights.stands(Obstacle::QuestionOpen);
    if (reason.type == common::AttendedStopReasonType::AgentRebootRequest && isDoubted)
        reason = StopReason(common::AttendedStopReasonType::RcFailed);
    const auto* const name = common::toString(reason.type);
    _logger.info("Quit with reason: %s", name);
    // An agent's process checker has to know only that the computer shuts down. A technician's restart may
    // still fail because of an open document, and then the process checker has to keep the agent running.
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
    // The agent decides whether its process ends.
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
    // If the computer does not restart, the session has to go on.
    const bool hasFailed = reason.type == common::AttendedStopReasonType::AgentRebootRequest && !isRestarting;
    if (!reason.finalQuit || hasFailed) delegate()->applicationRestartNeeded();
}

} // namespace solvane::service
