#include "agent/SessionController.h"

#include <algorithm>
#include <utility>

#include "agent/BackendMessages.h"
#include "common/Constants.h"
#include "common/WebsiteUrl.h"
#include "common/logging/Masking.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"
#include "deployment/Settings.h"
#include "system/Sessions.h"
#include "text/Base64.h"
#include "text/Random.h"
#include "wtsapi32.h"

namespace solvane::unattended {

using namespace interprocess::ipcmessages;
using namespace vdkcommands;
using common::SessionChangeEvent;
using helper::ApplicationType;
using StopType = common::UnattendedStopReasonType;
namespace tags = common::metrics::tags;

namespace {

constexpr std::int64_t second = 1000;
constexpr auto authenticationLimit = 60 * second;
// The agent ends after this time even if the link has not closed.
constexpr auto longestStop = 5 * second;
// The servers have at least this time to answer a heartbeat, whatever the settings say.
constexpr std::chrono::seconds answerTime(2);
constexpr std::int32_t secondsForProxyPassword = 60;
// Each third try uses the company's token instead of the device's: the message with a new device token may
// have been lost, and the agent would never get in again.
constexpr int triesPerIntroduction = 3;

} // namespace

SessionController::SessionController(common::ITaskScheduler& scheduler, common::IParams& params,
                                     interprocess::IIpcController& ipcController,
                                     IUserInterfaceController& tray, Parts parts)
    : _params(params),
      _ipcController(ipcController),
      _tray(tray),
      _taskQueue(scheduler.createTaskQueue("SessionController")),
      _connectionController(std::move(parts.link)),
      _calls(std::move(parts.calls)),
      _helpers(std::move(parts.helpers)),
      _device(*_connectionController, params, scheduler),
      _requests(
          *this, params, *_calls, std::move(parts.applets),
          // sendSync, since a tray that starts later must not show it.
          [this](auto why) { _tray.sendSync(AppletDownloadStatus{why}); },
          [this] { _update.onSessionEnded(); }),
      _update(
          params, *_taskQueue, ipcController, *_calls, std::move(parts.updates),
          [this] { return _requests.isBusy(); }, [this] { return _helpers.runner->isRunning(); }) {
    addMessages();
    _connectionController->setDelegate(this);
    _helpers.modules->setDelegate(this);
    _helpers.runner->setReferencePublicKeyHash({});
    _ipcController.addObserver(this);
    using namespace common::events;
    _sessionChanges = subscribeWithLast<LogonSessionChangeEvent>(
        [this](const LogonSessionChangeEvent& event) { handleSessionChangeEvent(event.change); });
    buildConnectionHeader();
}

SessionController::~SessionController() {
    _sessionChanges.disconnect();
    _ipcController.removeObserver(this);
    _connectionController->setDelegate(nullptr);
    _helpers.modules->setDelegate(nullptr);
    _requests.close();
    _update.close();
    _taskQueue->finish([] {}, true);
}

void SessionController::addMessages() {
    const bool isOffline = _params.getBool(param::Offline, false);
    const auto tray = helper::uiOf(helper::agentKind(isOffline));
    // Only the tray of the customer's application can join a session. If an installed agent obeyed this
    // message, any program of a user could give a technician the agent's rights.
    if (isOffline) {
        _messages.on<CustomerJoinSessionRequest>(
            tray, [this](const CustomerJoinSessionRequest& request) { _requests.join(request.pinCode); });
    }
    _messages.on<ProxyPasswordResponse>(
        tray, [this](const ProxyPasswordResponse& answer) { onProxyPassword(answer); });
    _messages.on<CustomerUninstallRequest>(ApplicationType::ProcessChecker,
                                           [this](const CustomerUninstallRequest&) { uninstall(); });
}

// -- The link

void SessionController::buildConnectionHeader() {
    const bool isIntroduction = (_refusals + 1) % triesPerIntroduction == 0;
    const auto company = _params.getValue(param::CompanyToken);
    auto token = _params.getValue(param::DeviceToken);
    if (token.empty() || (isIntroduction && !company.empty())) token = company;
    const auto header = toJson(
        ConnectionHeader{token, _params.getValue(param::InstallationId), _params.getValue(param::GroupId),
                         _params.getValue(param::HostName), _params.getValue(param::Uuid)});
    _connectionController->setHeader("Authorization",
                                     common::util::base64Encode(header.data(), header.size()));
}

void SessionController::start(const std::string& websiteUrl) {
    _logger.info("start session");
    buildConnectionHeader();
    _connectionController->start(websiteUrl);
}

void SessionController::stop(StopType reason) {
    _logger.info("Stop session called. Reason: %s", toString(reason));
    // The servers already know of the removal, so it replaces any other reason.
    const bool isOverruling = reason == StopType::UninstallRequest && _stopReason != reason;
    if (isStopping() && !isOverruling)
        return _logger.debug("Stop session has already called. Reason: %s", toString(_stopReason));
    _stopReason = reason;
    _requests.close();
    _update.close();
    if (reason == StopType::UninstallRequest) _helpers.runner->killAll();
    if (_hasEnded) {
        if (hasDelegate()) delegate()->sessionControllerStopped(reason);
        return;
    }
    _connectionController->stop();
    _taskQueue->push(
        [this] {
            if (!_hasEnded) onDisconnected(false);
        },
        longestStop);
}

void SessionController::reconnect() {
    _logger.warning("reconnect start");
    buildConnectionHeader();
    _connectionController->restart();
}

void SessionController::onConnected(const std::string&, std::uint16_t, const std::wstring&,
                                    const std::wstring&) {
    ++_connection;
    // onAccepted resets it.
    ++_refusals;
    _device.sendDeviceInfo();
    tellTray(LinkState::Online);
    _taskQueue->push(
        [this, connection = _connection] {
            if (connection != _connection || _isAuthenticated) return;
            _logger.warning("Backend authentication timed out, reconnecting...");
            reconnect();
        },
        authenticationLimit);
}

void SessionController::onDisconnected(bool willReconnect) {
    ++_connection;
    _isAuthenticated = false;
    if (_connectionController->wasRefused()) ++_refusals;
    buildConnectionHeader();
    tellTray(LinkState::Offline);
    _logger.info("Unattended disconnected. Stop reason: %s", toString(_stopReason));
    if (willReconnect) return;
    _hasEnded = true;
    if (hasDelegate()) delegate()->sessionControllerStopped(_stopReason);
}

void SessionController::onProxyAuthenticationRequired(const std::string& proxy) {
    _logger.debug("Requesting Proxy Credentials");
    _tray.send(ProxyPasswordRequest{proxy, {}});
    // Perhaps no user is there to answer, and the proxy may go away.
    _connectionController->requestStart(secondsForProxyPassword);
}

void SessionController::onProxyPassword(const ProxyPasswordResponse& answer) {
    if (answer.username.empty() || answer.password.empty())
        return _logger.info("Customer canceled proxy credentials dialog.");
    _connectionController->setProxyCredentials(answer.description, answer.username, answer.password);
    // Offline there is no link to start. Requests use the new credentials.
    if (_params.getBool(param::Offline, false)) return;
    if (_params.hasValue(param::WebsiteUrl))
        return _connectionController->start(_params.getValue(param::WebsiteUrl));
    _logger.info("Can not reconnect, website URL was not found, restarting.");
    _connectionController->restart();
}

template <typename Record>
void SessionController::send(const Record& record) {
    const auto json = toJson(record);
    _connectionController->sendMessage({json.begin(), json.end()}, {});
}

void SessionController::sendError(const std::string& message) {
    UnattendedError error;
    error.Message = message;
    send(error);
}

void SessionController::requestToken() {
    _logger.info("Requesting new external feature module token.");
    send(TokenRequest());
}

// -- What the servers say

void SessionController::onMessage(const common::Bytes& message) {
    handleMessage({message.begin(), message.end()});
}

void SessionController::handleMessage(const std::string& json) {
    MessageType type;
    // Not logged, since it may hold a token.
    if (!fromJson(json, type)) return _logger.error("unable to parse message: *** (%zu bytes)", json.size());
    _logger.trace("typed message received: '%s'", type.Type.c_str());

    const auto read = [&](auto record, const auto& handle) {
        if (record.Type == type.Type && fromJson(json, record)) handle(record);
    };
    if (type.Type == Heartbeat().Type) {
        _lastHeartbeat = Clock::now();
    } else if (type.Type == "DeviceTokenAccepted") {
        keepDeviceToken(_params.getValue(param::DeviceToken));
        _logger.info("The servers know this device");
        onAccepted();
    } else if (type.Type == "UninstallYourself") {
        _logger.info("UninstallYourself - Arrived");
        _params.getBool(param::InstalledAnew, false) ? beginAnew() : stop(StopType::UninstallRequest);
    }
    read(DownloadApplet(), [this](const DownloadApplet& request) { _requests.request(request); });
    read(CompanyTokenAccepted(), [this](const CompanyTokenAccepted& accepted) {
        keepDeviceToken(accepted.DeviceToken);
        _metrics.report({tags::unattendedCompanyTokenAccepted, {}});
        onAccepted();
        buildConnectionHeader();
    });
    read(UpdateYourself(), [this](const UpdateYourself& update) { _update.offer(update); });
    read(SetDeviceName(), [this](const SetDeviceName& name) {
        _params.setValue(param::DeviceName, name.DeviceName);
        _device.sendDeviceInfo();
    });
    read(UpdateDeviceToken(), [this](const UpdateDeviceToken& update) {
        keepDeviceToken(update.Token);
        _metrics.report({tags::unattendedUpdateDeviceToken, {}});
        reconnect();
    });
    read(Reconnect(), [this](const Reconnect& command) { moveTo(command.Url); });
}

void SessionController::keepDeviceToken(const std::string& token) {
    if (token.empty()) return _logger.warning("There is no device token in it, the present one stays");
    _params.setValue(param::DeviceToken, token, true);
}

void SessionController::onAccepted() {
    _metrics.report({tags::unattendedStateIdle, {{common::metrics::names::version, common::clientVersion}}});
    _connectionController->resetBackoff();
    _refusals = 0;
    if (_params.getBool(param::InstalledAnew, false)) _params.setBool(param::InstalledAnew, false);
    if (std::exchange(_isAuthenticated, true)) return;
    // A tray that has started since onConnected was told "offline".
    tellTray(LinkState::Online);
    startHeartbeats();
}

// The servers take this agent for a former one of this computer, which they have removed. So it becomes
// another device.
void SessionController::beginAnew() {
    _logger.info("A former agent was removed here, this one is another device");
    _params.removeValue(param::DeviceToken);
    _params.setValue(param::InstallationId, common::util::generateRandomString(10));
    _params.setBool(param::InstalledAnew, false);
    // All processes use the InstallationId to find each other, so all start again.
    stop(StopType::FatalErrorOccurred);
}

void SessionController::startHeartbeats() {
    _logger.info("start heartbeat checking");
    _lastHeartbeat = Clock::now();
    const std::chrono::milliseconds period(_params.getInt(param::HeartbeatPeriodInMs, 3000));
    const auto longestSilence = std::max(
        std::chrono::milliseconds(_params.getInt(param::HeartbeatTimeoutInMs, 20'000)), period + answerTime);
    const std::chrono::minutes logPeriod(_params.getInt(param::OnlineLogPeriodInM, 60));
    _taskQueue->push(
        [this, connection = _connection, longestSilence, logPeriod, lastLog = Clock::now()](
            bool& runAgain, std::uint32_t) mutable {
            if (connection != _connection) return;
            send(Heartbeat());
            const auto now = Clock::now();
            if (now - _lastHeartbeat >= longestSilence) {
                _logger.warning("heartbeat timeout");
                return reconnect();
            }
            if (now - lastLog > logPeriod) {
                lastLog = now;
                _logger.debug("Connection is online.");
            }
            runAgain = true;
        },
        period.count());
}

void SessionController::moveTo(const std::string& url) {
    if (url.empty()) return _logger.error("Unable to reconnect: empty URL parameter provided");
    _logger.info("Requesting reconnect to: '%s'", common::maskUrl(url).c_str());
    const auto websiteUrl = url + common::unattendedConnectionPath;
    _params.setValue(param::BaseUrlSecondary, url);
    _params.setValue(param::WebsiteUrlSecondary, websiteUrl);
    _connectionController->setSecondaryAndFallbackUrls(websiteUrl, _params.getValue(param::WebsiteUrl));
    reconnect();
}

void SessionController::uninstall() {
    send(UninstallRequested());
    stop(StopType::UninstallRequest);
}

void SessionController::startAwsHealthCheck() {
    const auto website = _params.getValue(param::WebsiteUrl);
    const bool isOwnEndpoint = !website.empty() && website == deployment::agentEndpoint;
    const auto url = isOwnEndpoint ? deployment::agentHealthUrl
                                   : common::util::generalizeWebsiteUrl(website) + common::healthPath;
    _taskQueue->push(
        [this, url](bool& runAgain, std::uint32_t) {
            runAgain = true;
            if (!_params.hasValue(param::CurrentAwsRegion)) {
                return _logger.error("'%s' key is empty, cannot compare with healthy regions",
                                     "CurrentAwsRegion");
            }
            using Status = IApiEndpointCalls::AwsRegionStatus;
            _calls->requestAwsHealthCheck(
                url, _params.getValue(param::CurrentAwsRegion), [this](Status status) {
                    if (status == Status::Healthy) return _logger.trace("Current aws region is healthy");
                    if (status == Status::Unknown)
                        return _logger.trace("The status of current aws region is unknown");
                    _logger.info("Current aws region is not healthy, reconnect needed");
                    _connectionController->restart();
                });
        },
        _params.getInt(param::HealthCheckPeriodSec, 300) * second);
}

// -- Sessions with a technician

void SessionController::onRemoteSessionStarted() {
    _requests.onStarted();
    _device.sendInSession(true);
}

void SessionController::onRemoteSessionEnded() {
    _device.sendInSession(false);
    _requests.onEnded();
}

// -- This computer

void SessionController::handleSessionChangeEvent(SessionChangeEvent change) {
    _logger.info("handleSessionChangeEvent: %s", toString(change));
    _params.setValue(param::LogonSessionChangeEvent, std::to_string(static_cast<int>(change)));
    switch (change) {
        case SessionChangeEvent::Locked:
            return _device.sendLocked(true);
        case SessionChangeEvent::Unlocked:
            return _device.sendLocked(false);
        case SessionChangeEvent::SignedIn: {
            const auto user = common::wts::GetSessionUserName(WTSGetActiveConsoleSessionId());
            if (!user.empty()) _device.sendLastLoggedInUser(user);
            return _device.sendLocked(false);
        }
        case SessionChangeEvent::SignedOut:
            _device.sendLocked(true);
            return stop(StopType::SignedOut);
        case SessionChangeEvent::EndSession:
            return stop(StopType::SystemShutdown);
        case SessionChangeEvent::ChangeSession:
            return stop(StopType::SessionChange);
        default:
            break;
    }
}

void SessionController::tellTray(LinkState state) {
    // onIpcClientConnected tells a tray that starts later.
    _tray.sendSync(ConnectionStateChanged{state});
}

void SessionController::onIpcClientConnected(const std::string& name) {
    if (helper::toApplicationType(name) != ApplicationType::UnattendedUi) return;
    tellTray(_isAuthenticated ? LinkState::Online : LinkState::Offline);
}

void SessionController::onIpcClientMessageReceived(const ApplicationType& from, const std::string& json) {
    _messages.handle(from, json, _logger);
}

} // namespace solvane::unattended
