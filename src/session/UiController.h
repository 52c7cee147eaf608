#pragma once

#include <optional>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "consent/CustomerQuestion.h"
#include "consent/TechnicianRights.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "network/proxy/INetworkConnectivity.h"
#include "session/ISessionController.h"

namespace solvane::service {

// Brings the session to the customer's user interface, and what the customer does there to the session.
class UiController final : private interprocess::IIpcControllerClient, private ISessionControllerClient {
public:
    // All but the last must outlive the object. `way` knows what keeps the client from the servers.
    UiController(interprocess::IIpcController& ipcController, ISessionController& session,
                 consent::TechnicianRights& rights, std::shared_ptr<const network::INetworkConnectivity> way);
    ~UiController() override;

private:
    using Connection = interprocess::ipcmessages::AttendedConnectionState::State;

    // ISessionControllerClient
    void onSessionControllerConnecting(bool isReconnecting) override;
    void onSessionControllerConnected(const std::string&, std::uint16_t, const std::string&,
                                      const std::string&) override;
    void onSessionControllerDone(const common::AttendedStopReason& reason) override;
    void onSessionControllerRemoteControlPermissionRequest(const std::string& technician) override;
    void onSessionControllerFileBrowserPermissionRequest() override;
    void onSessionControllerOpenWebsite(const std::string& browser, const std::string& url) override;
    void onSessionControllerClipboardSyncToggled(bool isEnabled) override;
    void onSessionControllerSetClipboardText(const std::string& text, bool forcePaste) override;

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override {
        _messages.handle(from, json, _logger);
    }

    void tellConnection();
    void ask(const interprocess::ipcmessages::IpcMessage& question);
    void onAnswer(bool isYes, bool hasTimedOut);
    void tellAccess();
    void followClipboard();
    void tellClipboard();
    // False when there are no windows. Later ones are told how things stand; what a technician wanted done is
    // not for the user who signs in then.
    bool sendIfThere(const interprocess::ipcmessages::IpcMessage& message);

    interprocess::IIpcController& _ipcController;
    ISessionController& _session;
    consent::TechnicianRights& _rights;
    common::Logger _logger{"UiController"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    interprocess::IpcMessageHandlers _messages;
    consent::CustomerQuestion _controlQuestion, _filesQuestion;
    // The latest answer to a technician's question for control was a no.
    bool _isDeclined = false;
    // Nothing before there is a session that could be lost.
    std::optional<Connection> _connection;
    const std::shared_ptr<const network::INetworkConnectivity> _way;
    // As the customer was told.
    network::Hindrance _hindrance = network::Hindrance::None;
    // Since when the technician may have what the customer copies, while they may.
    std::optional<std::int64_t> _clipboardOpened;
    // The customer still reads that files are lost.
    bool _isOver = false;
    // As the technician wants it, and as the user interface was told; nothing before that.
    std::optional<bool> _isClipboardShared, _isClipboardToldShared;
    consent::TechnicianRights::Subscription _rightsChanges;
};

} // namespace solvane::service
