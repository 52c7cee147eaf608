#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "common/logging/Logger.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "ui/Outbox.h"
#include "widgets/IAppletUiProvider.h"

namespace solvane::ui {

// The processes that can hold a session, and give its windows orders. An agent holds it in its own process.
constexpr helper::ApplicationType mainProcesses[] = {helper::ApplicationType::Attended,
                                                     helper::ApplicationType::Unattended,
                                                     helper::ApplicationType::CustomerAttendedApp};
bool isMainProcess(helper::ApplicationType kind);

// To be called after each no of the customer's. The process checker then ends a main process that hangs,
// since the technician would go on seeing the screen.
void tellProcessChecker(interprocess::IIpcController& links);

// Shows what the main process tells and asks, and sends it the customer's answers.
class UiController final : private interprocess::IIpcControllerClient {
public:
    // All but the windows and the parameters must outlive the object.
    UiController(IAppletUiProvider& provider, interprocess::IIpcController& ipcController,
                 common::ITaskQueue& queue, const common::IParams& params);
    ~UiController() override;

    // With what the customer has written in earlier windows.
    void openChat();

private:
    using Kind = helper::ApplicationType;

    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;
    void onIpcClientMessageReceived(const Kind& from, const std::string& json) override;

    void heed(Kind service);
    void heedQuestions(Kind service);
    void showUnsentLines();
    void handleChatMessage(const interprocess::ipcmessages::ChatMessage& message);
    void handleSystemMessage(const interprocess::ipcmessages::SystemMessage& message);
    void handleFileTransferItem(const interprocess::ipcmessages::FileTransferItem& item);
    void handleAttendedConnectionState(const interprocess::ipcmessages::AttendedConnectionState& state);

    common::Logger _logger{"Controller"};
    IAppletUiProvider& _provider;
    interprocess::IIpcController& _ipcController;
    interprocess::IpcMessageHandlers _messages;
    Outbox _outbox;
    // A main process that connects again sends everything again.
    std::set<std::string> _shownChatMessages;
    std::set<std::string> _shownSystemMessages;
    std::set<std::string> _shownFiles;
    // Whether a technician has sent a command through the chat.
    bool _isDiagnosed = false;
    // The same notice is not shown twice in a row.
    std::optional<interprocess::ipcmessages::SystemMessage> _lastSystemMessage;
    // Whether the main process has its link to the servers. Empty until it has said so.
    std::optional<bool> _isConnected;
    // The user that the customer has entered for each proxy.
    std::map<std::string, std::wstring> _proxyUsers;
};

} // namespace solvane::ui
