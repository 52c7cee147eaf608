#include "session/UiController.h"

#include <iterator>
#include <utility>

#include "common/Constants.h"
#include "common/logging/Masking.h"
#include "common/logging/TelemetryTags.h"
#include "session/ChatLog.h"
#include "text/Url.h"
#include "windows.h"

namespace solvane::service {

using consent::Obstacle;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace {

// In the order of network::Hindrance, which begins with None.
constexpr common::SystemMessage hindranceMessages[] = {
    common::SystemMessage(),
    common::SystemMessage::NoNetwork,
    common::SystemMessage::ProxySilent,
    common::SystemMessage::ProxyPasswordNeeded,
    common::SystemMessage::SignInPageFound,
    common::SystemMessage::ProxyForbids,
    common::SystemMessage::ClockWrong,
    common::SystemMessage::CertificateWrong,
    common::SystemMessage::ServersSilent,
    common::SystemMessage::SupportKeyUnknown,
};
static_assert(std::size(hindranceMessages) == static_cast<std::size_t>(network::Hindrance::SupportKey) + 1);

} // namespace

UiController::UiController(interprocess::IIpcController& ipcController, ISessionController& session,
                           consent::TechnicianRights& rights,
                           std::shared_ptr<const network::INetworkConnectivity> way)
    : _ipcController(ipcController), _session(session), _rights(rights), _way(std::move(way)) {
    constexpr auto ui = ApplicationType::AttendedUi;
    _messages.on<CustomerCloseRequest>(ui, [this](const CustomerCloseRequest& request) {
        if (!request.logoff) _rights.set(Obstacle::Ended, true);
    });
    _messages.on<RemoteControlPermissionResponse>(ui, [this](const RemoteControlPermissionResponse& answer) {
        if (_controlQuestion.takes(answer)) onAnswer(!answer.decline, answer.timeout);
    });
    _messages.on<FileBrowserPermissionResponse>(ui, [this](const FileBrowserPermissionResponse& answer) {
        if (_filesQuestion.takes(answer)) _session.filesAnswered(!answer.decline);
    });
    _messages.on<ScreenShare>(ui, [this](const ScreenShare& change) {
        _logger.info("Customer screen status changed, state: %s", toString(change.state));
        const bool isYes = change.state == ScreenShareState::CustomerResumed;
        if (isYes || change.state == ScreenShareState::CustomerPaused) onAnswer(isYes, false);
    });
    _messages.on<FileSendRequest>(ui, [this](const FileSendRequest& request) {
        _logger.info("Customer's file send request accepted. Attempting to send file to agent...");
        _session.requestFileSend(request.path);
    });
    _messages.on<FileTransferCancelled>(ui, [this](const FileTransferCancelled& cancelled) {
        _logger.info("Customer's file send request cancelled.");
        _session.cancelFileSend(cancelled.fileGuid);
    });
    _messages.on<FileTransferDownload>(ui, [this](const FileTransferDownload& download) {
        _logger.info("Customer's file download requested. Guid: %s, File path: %s", download.fileGuid.c_str(),
                     download.path.c_str());
        _session.requestFileDownload(download.fileGuid, download.path, download.replacedTime);
    });
    _messages.on<ClipboardChanged>(ui, [this](const ClipboardChanged& change) {
        // The text may come late. What the customer copied during a pause stays private.
        if (_clipboardOpened && (!change.copiedAfter || *change.copiedAfter > *_clipboardOpened))
            _session.clipboardChanged(change.text);
    });
    _ipcController.addObserver(this);
    _session.addObserver(this);
    followClipboard();
    _rightsChanges = _rights.onChange([this] {
        followClipboard();
        tellAccess();
        tellClipboard();
    });
}

UiController::~UiController() {
    _session.removeObserver(this);
    _ipcController.removeObserver(this);
}

void UiController::onSessionControllerConnecting(bool isReconnecting) {
    if (isReconnecting && _connection != Connection::Reconnecting) {
        const auto tell = [this](common::SystemMessageType type, common::SystemMessage message) {
            _session.sendSystemMessageToUi(ChatLog::noticeNow(type, message));
        };
        tell(common::SystemMessageType::Alert, common::SystemMessage::SessionDisconnected);
        tellConnection(Connection::Reconnecting);
        tell(common::SystemMessageType::Success, common::SystemMessage::SessionReconnecting);
    }
    const auto hindrance = _way->GetHindrance();
    if (hindrance != network::Hindrance::None && std::exchange(_hindrance, hindrance) != hindrance)
        tellHindrance();
}

void UiController::onSessionControllerConnected(const std::string&, std::uint16_t, const std::string&,
                                                const std::string&) {
    _hindrance = network::Hindrance::None;
    if (_connection != Connection::Connected) tellConnection(Connection::Connected);
}

void UiController::onSessionControllerDone(const common::AttendedStopReason& reason) {
    _isOver = reason.type == common::AttendedStopReasonType::TechnicianClose;
    tellAccess();
}

void UiController::tellConnection(Connection connection) {
    _connection = connection;
    sendIfThere(AttendedConnectionState{connection});
}

// No part of the chat: it is said while it lasts.
void UiController::tellHindrance() {
    sendIfThere(ChatLog::noticeNow(common::SystemMessageType::Alert,
                                   hindranceMessages[static_cast<std::size_t>(_hindrance)]));
}

void UiController::onSessionControllerRemoteControlPermissionRequest(const std::string& technician) {
    _logger.debug("Sending request for remote control permission");
    ask(RemoteControlPermissionRequest{technician, _controlQuestion.ask(), _rights.hasRefused()});
}

void UiController::onSessionControllerFileBrowserPermissionRequest() {
    _logger.debug("Sending file browser permission request.");
    ask(FileBrowserPermissionRequest{_rights.technician(), _filesQuestion.ask()});
}

// "Resume Sharing" after a "Not now" answers the technician's request as well.
void UiController::onAnswer(bool isYes, bool hasTimedOut) {
    if (_rights.stands(Obstacle::Asked) || (isYes && _isDeclined)) {
        _isDeclined = !isYes;
        _session.remoteControlAnswered(!isYes, hasTimedOut);
    }
    _rights.answer(isYes);
}

// Without windows the question is not open: the technician may have to sign in first. New windows get it from
// the session.
void UiController::ask(const IpcMessage& question) {
    if (sendIfThere(question)) _rights.set(Obstacle::QuestionOpen, true);
}

void UiController::onSessionControllerOpenWebsite(const std::string& browser, const std::string& url) {
    const auto shown = common::maskUrl(url);
    if (!common::util::opensInBrowser(url))
        return _logger.warning("'%s' is no web address and stays closed", shown.c_str());
    _logger.info("request open url: '%s'", shown.c_str());
    sendIfThere(OpenUrlRequest{browser, url});
}

void UiController::onSessionControllerClipboardSyncToggled(bool isEnabled) {
    _logger.debug("Sending request to sync Clipboard to ui.");
    _isClipboardShared = isEnabled;
    tellClipboard();
}

// The sharing bar is there from the first technician to the end of the session, also on hold: the technician
// can return at any moment.
void UiController::tellAccess() {
    const auto& technician = _rights.technician();
    const bool isSession = !_isOver && !_rights.stands(Obstacle::Ended);
    TechnicianAccess access;
    access.isRefused = isSession && _rights.stands(Obstacle::Refused);
    access.isThere =
        access.isRefused || (isSession && !technician.empty() && !_rights.stands(Obstacle::Asked));
    access.seesScreen = _rights.may(consent::Right::SeeScreen);
    access.technician = technician.empty() ? _rights.asker() : technician;
    sendIfThere(access);
}

void UiController::followClipboard() {
    if (!_rights.may(consent::Right::SeeScreen)) return _clipboardOpened.reset();
    if (!_clipboardOpened) _clipboardOpened = static_cast<std::int64_t>(GetTickCount64());
}

// This takes the right to change things: the end of the sharing empties the clipboard.
void UiController::tellClipboard() {
    if (!_rights.may(consent::Right::Change) || _isClipboardToldShared == _isClipboardShared) return;
    _isClipboardToldShared = _isClipboardShared;
    sendIfThere(EnableClipboardSyncRequest{*_isClipboardShared});
}

void UiController::onSessionControllerSetClipboardText(const std::string& text, bool forcePaste) {
    _logger.debug("Sending Paste request to ui.");
    sendIfThere(SetTextClipboardRequest{text, forcePaste});
}

void UiController::onIpcClientConnected(const std::string& name) {
    if (helper::toApplicationType(name) != ApplicationType::AttendedUi) return;
    using namespace common::metrics;
    _metrics.report({tags::healthUiConnected, {{names::version, common::clientVersion}}});
    if (_connection) tellConnection(*_connection);
    if (_hindrance != network::Hindrance::None) tellHindrance();
    tellAccess();
    _isClipboardToldShared.reset();
    tellClipboard();
    _session.sendChatHistory();
}

bool UiController::sendIfThere(const IpcMessage& message) {
    return _ipcController.sendSync(ApplicationType::AttendedUi, persistence::json_serialize(message));
}

} // namespace solvane::service
