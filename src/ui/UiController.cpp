#include "ui/UiController.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "consent/CustomersWord.h"
#include "widgets/Texts.h"
#include "widgets/dialogs/FileDialog.h"

namespace solvane::ui {

using namespace interprocess::ipcmessages;
using helper::ApplicationType;

namespace {

// A technician's command to the main process. The customer does not see it.
constexpr std::string_view diagnosticsPrefix = "/diag ";

// The main process answers such a command by a line in the customer's name.
bool isDiagnosticsAnswer(const std::string& text) {
    static constexpr std::string_view beginnings[] = {
        "applet_version == ",   "get_log_level == ",
        "set_log_level",        "list_params ",
        "get_param ",           "set_param ",
        "sim_mainthread_stuck", "Missing argument: time in seconds",
        "set_video_",           "set_jingle_log",
    };
    return std::any_of(std::begin(beginnings), std::end(beginnings),
                       [&](auto beginning) { return text.compare(0, beginning.size(), beginning) == 0; });
}

// False for a message that has been shown before. Messages without an id are always new.
bool isNew(std::set<std::string>& shown, const std::string& messageId) {
    return messageId.empty() || shown.insert(messageId).second;
}

} // namespace

bool isMainProcess(ApplicationType kind) {
    return std::find(std::begin(mainProcesses), std::end(mainProcesses), kind) != std::end(mainProcesses);
}

void tellProcessChecker(interprocess::IIpcController& links) {
    links.send(ApplicationType::ProcessChecker,
               persistence::json_serialize(ScreenShare{ScreenShareState::CustomerPaused}));
}

UiController::UiController(IAppletUiProvider& provider, interprocess::IIpcController& ipcController,
                           common::ITaskQueue& queue, const common::IParams& params)
    : _provider(provider), _ipcController(ipcController), _outbox(ipcController, queue, params) {
    for (const auto service : mainProcesses) {
        heed(service);
        heedQuestions(service);
    }
    _ipcController.addObserver(this);
    _provider.setQuestionsHandler([this](bool areOpen) {
        _ipcController.send(ApplicationType::Attended,
                            persistence::json_serialize(QuestionsOnScreen{areOpen}));
    });
}

UiController::~UiController() {
    _ipcController.removeObserver(this);
}

void UiController::openChat() {
    auto& window = *_provider.getChatWindow();
    auto& messages = *window.getMessageContainer();
    window.showAndRaise();
    showUnsentLines();
    window.keepDraft(_outbox.draft(), [this](const std::string& text) { _outbox.keepDraft(text); });
    window.setSendMessageHandler([this](const std::string& text) {
        _outbox.write(text);
        showUnsentLines();
    });
    window.setSendFileHandler([this](const std::string& path) { _outbox.offerFile(path); });
    messages.setFileCancelHandler([this](const std::string& guid) { _outbox.cancelFile(guid); });
    messages.setFileDownloadHandler(
        [this](const std::string& guid, const std::string& path, std::int64_t replacedTime) {
            _outbox.takeFile(guid, path, replacedTime);
        });
}

void UiController::showUnsentLines() {
    _provider.getChatWindow()->getMessageContainer()->showUnsentLines(_outbox.unsentLines());
}

void UiController::onIpcClientConnected(const std::string& name) {
    const auto kind = helper::toApplicationType(name);
    if (!isMainProcess(kind)) return;
    // A new main process asks again what the former one has asked. An agent has two links to the windows: it
    // may have asked through one of them before the other one comes.
    if (kind == ApplicationType::Attended) _provider.withdrawQuestions();
    _outbox.onMainProcessConnected();
}

void UiController::onIpcClientDisconnected(const std::string& name) {
    if (isMainProcess(helper::toApplicationType(name))) _provider.withdrawQuestions();
}

void UiController::onIpcClientMessageReceived(const Kind& from, const std::string& json) {
    _messages.handle(from, json, _logger);
}

void UiController::heed(Kind service) {
    _messages.on<ChatMessage>(service, [this](const auto& record) { handleChatMessage(record); });
    _messages.on<SystemMessage>(service, [this](const auto& record) { handleSystemMessage(record); });
    _messages.on<FileTransferItem>(service, [this](const auto& record) { handleFileTransferItem(record); });
    _messages.on<AttendedConnectionState>(
        service, [this](const auto& record) { handleAttendedConnectionState(record); });
    _messages.on<OpenUrlRequest>(service, [this](const auto& record) { _provider.openUrl(record.url); });
}

void UiController::heedQuestions(Kind service) {
    const auto answer = [this, service](const IpcMessage& record) {
        _ipcController.send(service, persistence::json_serialize(record));
    };
    _messages.on<ProxyPasswordRequest>(service, [this, answer](const auto& request) {
        // If the same proxy asks again, it has refused the last answer.
        _provider.showProxyCredentialsDialog(
            _proxyUsers[request.description], request.description,
            [this, answer, request](bool cancelled, const auto& user, const auto& password) {
                if (!cancelled) _proxyUsers[request.description] = user;
                answer(ProxyPasswordResponse{request.from, user, password, cancelled, request.description});
            });
    });
    _messages.on<UnattendedPermissionRequest>(service, [this, answer](const auto& request) {
        _provider.showUnattendedPermissionDialog(
            request.agentName, [answer, id = request.questionId](bool allowed, bool timedOut) {
                answer(UnattendedPermissionResponse{!allowed, timedOut, id});
            });
    });
    _messages.on<RemoteControlPermissionRequest>(service, [this, answer](const auto& request) {
        _provider.showRemoteControlPermissionDialog(
            request.agentName, request.isSilenceNo,
            [this, answer, id = request.questionId](bool allowed, bool timedOut) {
                // Written to the disk first: a main process that hangs would forget the answer.
                consent::CustomersWord().answer(allowed);
                answer(RemoteControlPermissionResponse{!allowed, timedOut, id});
                if (!allowed) tellProcessChecker(_ipcController);
            });
    });
    _messages.on<FileBrowserPermissionRequest>(service, [this, answer](const auto& request) {
        _provider.showFileBrowserPermissionDialog(
            request.agentName, [answer, id = request.questionId](bool allowed, bool timedOut) {
                answer(FileBrowserPermissionResponse{!allowed, timedOut, id});
            });
    });
}

void UiController::handleChatMessage(const ChatMessage& message) {
    if (!isNew(_shownChatMessages, message.messageId)) return;
    const auto& text = message.message.value;
    if (message.ownMessage) {
        _outbox.onLineReturned(message);
        showUnsentLines();
    }
    if (text.compare(0, diagnosticsPrefix.size(), diagnosticsPrefix) == 0) {
        _isDiagnosed = true;
        return;
    }
    if (_isDiagnosed && message.ownMessage && isDiagnosticsAnswer(text)) return;
    _provider.getChatWindow()->getMessageContainer()->addMessage(message.sender, text, message.ownMessage,
                                                                 message.time, message.history);
}

void UiController::handleSystemMessage(const SystemMessage& message) {
    if (!isNew(_shownSystemMessages, message.messageId)) return;
    if (_lastSystemMessage && _lastSystemMessage->message == message.message &&
        _lastSystemMessage->args == message.args) {
        return;
    }
    _lastSystemMessage = message;
    _provider.getChatWindow()->getMessageContainer()->addSystemMessage(message.type, message.message,
                                                                       message.time, message.args);
}

void UiController::handleFileTransferItem(const FileTransferItem& item) {
    auto& container = *_provider.getChatWindow()->getMessageContainer();
    const auto& info = item.info;
    const bool isAdded = isNew(_shownFiles, info.guid);
    _outbox.onFile(info, isAdded);
    isAdded ? container.addFile(info, item.history) : container.updateFile(info);
    const bool isOffered = isAdded && info.status == common::FileTransferInfo::Status::New;
    if (!isOffered || info.sender.empty() || !info.isAutoDownload) return;
    const auto name = fileNameOf(QString::fromStdString(info.name));
    _outbox.saveFile(info.guid, downloadsFolder().filePath(name).toStdString());
}

void UiController::handleAttendedConnectionState(const AttendedConnectionState& state) {
    const bool isConnected = state.connectionState == AttendedConnectionState::State::Connected;
    // The servers have been reached without the password.
    if (isConnected) _provider.withdrawProxyQuestion();
    if (std::exchange(_isConnected, isConnected) == isConnected) return;
    _logger.debug("Attended connection state changed...");
    _provider.getChatWindow()->setConnected(isConnected);
}

} // namespace solvane::ui
