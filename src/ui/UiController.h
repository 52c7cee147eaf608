#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "common/logging/Logger.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "ui/Outbox.h"
#include "widgets/IAppletUiProvider.h"

namespace solvane::ui {

// Those that can hold the session. Nobody else gives the windows orders. An agent holds it inside its own
// process.
constexpr helper::ApplicationType sessionServices[] = {helper::ApplicationType::Attended,
                                                       helper::ApplicationType::Unattended,
                                                       helper::ApplicationType::CustomerAttendedApp};
bool isSessionService(helper::ApplicationType kind);

// After each no of the customer's. The process checker ends a main process that does not answer then: it would
// go on showing the screen.
void tellProcessChecker(interprocess::IIpcController& links);

// Turns what the service tells and asks into windows, and the customer's answers into messages.
class UiController final : private interprocess::IIpcControllerClient {
public:
    // All but the parameters must outlive the controller.
    UiController(IAppletUiProvider& provider, interprocess::IIpcController& ipcController,
                 common::ITaskQueue& queue, const common::IParams& params);
    ~UiController() override;

    void write(const std::string& text);
    // What the windows before these have not got rid of: lines on their way, and one that is half written.
    void showUnsentLines();
    std::string draft() const { return _outbox.draft(); }
    void keepDraft(const std::string& text) { _outbox.keepDraft(text); }
    void offerFile(const std::string& path) { _outbox.offerFile(path); }
    void takeFile(const std::string& guid, const std::string& path, std::int64_t replacedTime) {
        _outbox.takeFile(guid, path, replacedTime);
    }
    void cancelFile(const std::string& guid) { _outbox.cancelFile(guid); }

private:
    using Kind = helper::ApplicationType;

    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;
    void onIpcClientMessageReceived(const Kind& from, const std::string& json) override;

    void heed(Kind service);
    void heedQuestions(Kind service);
    void handleChatMessage(const interprocess::ipcmessages::ChatMessage& message);
    void handleSystemMessage(const interprocess::ipcmessages::SystemMessage& message);
    void handleFileTransferItem(const interprocess::ipcmessages::FileTransferItem& item);
    void handleAttendedConnectionState(const interprocess::ipcmessages::AttendedConnectionState& state);

    common::Logger _logger{"Controller"};
    IAppletUiProvider& _provider;
    interprocess::IIpcController& _ipcController;
    interprocess::IpcMessageHandlers _messages;
    Outbox _outbox;
    // What was shown comes again after a reconnect.
    std::set<std::string> _shownChatMessages;
    std::set<std::string> _shownSystemMessages;
    std::set<std::string> _shownFiles;
    // A technician has given a command by the chat.
    bool _isDiagnosed = false;
    // The same notice is not shown twice in a row.
    std::optional<interprocess::ipcmessages::SystemMessage> _lastSystemMessage;
    std::optional<interprocess::ipcmessages::AttendedConnectionState::State> _connectionState;
    // Whom the customer has named to each proxy.
    const std::shared_ptr<std::map<std::string, std::wstring>> _proxyUsers =
        std::make_shared<std::map<std::string, std::wstring>>();
    // A question may be answered when the controller has gone.
    const std::shared_ptr<interprocess::IIpcController*> _answers;
};

} // namespace solvane::ui
