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

// Tells the customer's windows what happens in the session, and the session what the customer does there.
class UiController final : private interprocess::IIpcControllerClient, private ISessionControllerClient {
public:
    // All but the last must outlive the object. `way` knows why the client can't reach the servers.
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

    void tellConnection(Connection connection);
    void tellHindrance();
    void ask(const interprocess::ipcmessages::IpcMessage& question);
    void onAnswer(bool isYes, bool hasTimedOut);
    void tellAccess();
    void followClipboard();
    void tellClipboard();
    // False when there are no windows. A message is not repeated for later ones: they may belong to another
    // user.
    bool sendIfThere(const interprocess::ipcmessages::IpcMessage& message);

    interprocess::IIpcController& _ipcController;
    ISessionController& _session;
    consent::TechnicianRights& _rights;
    common::Logger _logger{"UiController"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    interprocess::IpcMessageHandlers _messages;
    consent::CustomerQuestion _controlQuestion, _filesQuestion;
    // The latest answer to a technician's request for control was a no.
    bool _isDeclined = false;
    // Empty until the session has begun.
    std::optional<Connection> _connection;
    const std::shared_ptr<const network::INetworkConnectivity> _way;
    // Why the client can't reach the servers, as far as the customer has read it.
    network::Hindrance _hindrance = network::Hindrance::None;
    // Since when the technician may see the clipboard. Empty while it is closed.
    std::optional<std::int64_t> _clipboardOpened;
    // The technician has ended the session. The windows stay open for a moment, so that the customer can read
    // which files are lost.
    bool _isOver = false;
    // What the technician wants, and what the windows know. Empty before that.
    std::optional<bool> _isClipboardShared, _isClipboardToldShared;
    consent::TechnicianRights::Subscription _rightsChanges;
};

} // namespace solvane::service
