#include "played-windows/PlayedCustomer.h"

#include <algorithm>
#include <utility>

#include <boost/algorithm/string/join.hpp>

#include "consent/CustomersWord.h"
#include "text/Text.h"
#include "ui/UiController.h"

namespace solvane::ui {

using consent::CustomersWord;
using consent::No;
using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace {

std::string toString(common::SystemMessage message) {
    using common::SystemMessage;
    switch (message) {
        case SystemMessage::SessionDisconnected:
            return "SessionDisconnected";
        case SystemMessage::SessionReconnecting:
            return "SessionReconnecting";
        case SystemMessage::RemoteControlConnected:
            return "RemoteControlConnected";
        case SystemMessage::RemoteViewConnected:
            return "RemoteViewConnected";
        case SystemMessage::SessionRecording:
            return "SessionRecording";
        case SystemMessage::SessionRecordingStopped:
            return "SessionRecordingStopped";
        case SystemMessage::ScreenSharingPaused:
            return "ScreenSharingPaused";
        case SystemMessage::ScreenSharingResumed:
            return "ScreenSharingResumed";
        case SystemMessage::SessionTransferred:
            return "SessionTransferred";
        case SystemMessage::ControlResumed:
            return "ControlResumed";
        case SystemMessage::NoNetwork:
            return "NoNetwork";
        case SystemMessage::ProxySilent:
            return "ProxySilent";
        case SystemMessage::ProxyPasswordNeeded:
            return "ProxyPasswordNeeded";
        case SystemMessage::SignInPageFound:
            return "SignInPageFound";
        case SystemMessage::ProxyForbids:
            return "ProxyForbids";
        case SystemMessage::ClockWrong:
            return "ClockWrong";
        case SystemMessage::CertificateWrong:
            return "CertificateWrong";
        case SystemMessage::ServersSilent:
            return "ServersSilent";
        case SystemMessage::SupportKeyUnknown:
            return "SupportKeyUnknown";
        case SystemMessage::SessionEnded:
            return "SessionEnded";
    }
    return "Unknown";
}

} // namespace

PlayedCustomer::PlayedCustomer(interprocess::IIpcController& ipcController, IQtSocketPlugin& platform,
                               common::ITaskQueue& queue, const common::IParams& params)
    : _ipcController(ipcController),
      _outbox(ipcController, queue, params),
      _spectator(platform, "customer", queue,
                 [this](const std::string& verb, const std::string& rest) { act(verb, rest); }) {
    addMessages();
    _ipcController.addObserver(this);
}

PlayedCustomer::~PlayedCustomer() {
    _ipcController.removeObserver(this);
}

void PlayedCustomer::addMessages() {
    constexpr auto service = ApplicationType::Attended;
    _messages.on<AttendedConnectionState>(service, [this](const AttendedConnectionState& state) {
        const bool isLost = state.connectionState == AttendedConnectionState::State::Reconnecting;
        see(isLost ? "connection lost" : "connection there");
        const bool isProxyAsking = _question && std::holds_alternative<ProxyPasswordResponse>(_question->yes);
        if (isLost || !isProxyAsking) return;
        // The way is free without it.
        _question.reset();
        tellMainProcess(QuestionsOnScreen{false});
    });
    _messages.on<ChatMessage>(service, [this](const ChatMessage& chat) {
        // What the technician types for the client's processes is not for the customer.
        if (!_messageIds.insert(chat.messageId).second || chat.message.value.rfind("/diag ", 0) == 0) return;
        if (chat.ownMessage) _outbox.onLineReturned(chat);
        see("chat " + (chat.ownMessage ? "me" : chat.sender) + ": " + chat.message.value);
    });
    _messages.on<SystemMessage>(service, [this](const SystemMessage& line) {
        if (!_messageIds.insert(line.messageId).second) return;
        see(boost::algorithm::join(std::vector{std::string("system"), toString(line.message),
                                               boost::algorithm::join(line.args, " ")},
                                   " "));
    });
    _messages.on<RemoteControlPermissionRequest>(service, [this](const auto& request) {
        ask("RemoteControl " + request.agentName,
            RemoteControlPermissionResponse{false, false, request.questionId},
            RemoteControlPermissionResponse{true, false, request.questionId});
    });
    _messages.on<UnattendedPermissionRequest>(service, [this](const auto& request) {
        ask("UnattendedAccess", UnattendedPermissionResponse{false, false, request.questionId},
            UnattendedPermissionResponse{true, false, request.questionId});
    });
    _messages.on<FileBrowserPermissionRequest>(service, [this](const auto& request) {
        ask("Files", FileBrowserPermissionResponse{false, false, request.questionId},
            FileBrowserPermissionResponse{true, false, request.questionId});
    });
    _messages.on<FileTransferItem>(service, [this](const auto& item) { seeFile(item.info); });
    _messages.on<ProxyPasswordRequest>(service, [this](const ProxyPasswordRequest& request) {
        ask("ProxyPassword " + request.description,
            ProxyPasswordResponse{request.from, {}, {}, false, request.description},
            ProxyPasswordResponse{request.from, {}, {}, true});
    });
    _messages.on<OpenUrlRequest>(service, [this](const auto& request) { see("website " + request.url); });
    _messages.on<EnableClipboardSyncRequest>(service, [this](const EnableClipboardSyncRequest& request) {
        _isClipboardShared = request.enable;
        see(_isClipboardShared ? "clipboard shared" : "clipboard private");
    });
    _messages.on<SetTextClipboardRequest>(service, [this](const SetTextClipboardRequest& request) {
        see("clipboard " + request.text);
        tellMainProcess(SetTextClipboardResponse{request.forcePaste});
    });
}

void PlayedCustomer::onIpcClientConnected(const std::string& name) {
    if (helper::toApplicationType(name) != ApplicationType::Attended) return;
    _outbox.onMainProcessConnected();
    // It asks again what it has to know.
    _question.reset();
    tellMainProcess(QuestionsOnScreen{false});
}

void PlayedCustomer::onIpcClientMessageReceived(const ApplicationType& from, const std::string& json) {
    _messages.handle(from, json, _logger);
}

void PlayedCustomer::seeFile(const common::FileTransferInfo& file) {
    constexpr const char* words[] = {"New", "InProgress", "Cancelled", "Failed", "Finished", "Unknown"};
    constexpr const char* problems[] = {"",          ", unreadable",   ", changed", ", lost",
                                        ", no room", ", not writable", ", cut",     ", on hold"};
    const auto [known, isNew] = _files.emplace(file.guid, file);
    if (isNew) _lastFile = file.guid;
    _outbox.onFile(file, isNew);
    if (!isNew && known->second.status == file.status && known->second.problem == file.problem) return;
    known->second.status = file.status;
    known->second.problem = file.problem;
    see(std::string("file ") + words[static_cast<std::size_t>(file.status)] + ' ' + known->second.name +
        (file.cancelledBy.empty() ? "" : " by " + file.cancelledBy) +
        problems[static_cast<std::size_t>(file.problem)]);
}

// The same question again is still one question.
void PlayedCustomer::ask(const std::string& question, IpcMessage yes, IpcMessage no) {
    if (!_question || _question->text != question) see("question " + question);
    _question = {question, std::move(yes), std::move(no)};
    tellMainProcess(QuestionsOnScreen{true});
}

void PlayedCustomer::act(const std::string& verb, const std::string& rest) {
    if (verb == "say") {
        _outbox.write(rest);
    } else if (verb == "pause") {
        share(false);
    } else if (verb == "resume") {
        share(true);
    } else if (verb == "copy") {
        if (_isClipboardShared) tellMainProcess(ClipboardChanged{rest});
    } else if (verb == "send") {
        _outbox.offerFile(rest);
    } else if (verb == "take") {
        _outbox.takeFile(_lastFile, rest, 0);
    } else if (verb == "save") {
        const auto space = rest.find(' ');
        for (const auto& [guid, file] : _files) {
            if (file.name == rest.substr(0, space)) _outbox.takeFile(guid, rest.substr(space + 1), 0);
        }
    } else if (verb == "cancel") {
        _outbox.cancelFile(_lastFile);
    } else if (verb == "close") {
        CustomersWord().add(No::Ended);
        tellMainProcess(CustomerCloseRequest{false});
        tellProcessChecker(_ipcController);
    } else if (verb == "tell") {
        _ipcController.send(ApplicationType::Attended, rest);
    } else if (_question && (verb == "allow" || verb == "decline" || verb == "password")) {
        answer(verb, rest);
    } else {
        _spectator.refuse();
    }
}

// It answers the question for control, too, which closes.
void PlayedCustomer::share(bool isYes) {
    CustomersWord().answer(isYes);
    tellMainProcess(
        ScreenShare{isYes ? ScreenShareState::CustomerResumed : ScreenShareState::CustomerPaused});
    if (!isYes) tellProcessChecker(_ipcController);
    if (!_question || !std::holds_alternative<RemoteControlPermissionResponse>(_question->yes)) return;
    _question.reset();
    tellMainProcess(QuestionsOnScreen{false});
}

void PlayedCustomer::answer(const std::string& verb, const std::string& rest) {
    auto question = *std::exchange(_question, std::nullopt);
    if (auto* const login = std::get_if<ProxyPasswordResponse>(&question.yes); login && verb == "password") {
        const auto end = std::min(rest.find(' '), rest.size());
        login->username = text::toWide(rest.substr(0, end));
        login->password = text::toWide(rest.substr(std::min(end + 1, rest.size())));
    }
    const auto& answer = verb == "decline" ? question.no : question.yes;
    if (std::holds_alternative<RemoteControlPermissionResponse>(answer))
        CustomersWord().answer(verb != "decline");
    tellMainProcess(answer);
    if (verb == "decline") tellProcessChecker(_ipcController);
    tellMainProcess(QuestionsOnScreen{false});
}

void PlayedCustomer::tellMainProcess(const IpcMessage& message) {
    _ipcController.send(ApplicationType::Attended, persistence::json_serialize(message));
}

} // namespace solvane::ui
