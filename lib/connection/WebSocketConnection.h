#pragma once

#include <chrono>
#include <deque>
#include <memory>
#include <optional>

#include "common/logging/ILogger.h"
#include "connection/IConnection.h"
#include "network/proxy/INetworkConnectivity.h"
#include "qt-platform/IWebSocket.h"
#include "qt-platform/QtOwned.h"

class IQtNetworkPlugin;

namespace common {

// A connection whose messages travel as binary WebSocket messages. A text message is passed on as its bytes.
class WebSocketConnection : public IConnection {
public:
    WebSocketConnection(IQtNetworkPlugin& platform, std::unique_ptr<ILogger> logger);
    ~WebSocketConnection() override;

    void setHeader(const std::string& name, const std::string& value) override;
    void setProxyCredentials(const std::string& proxy, const std::wstring& user,
                             const std::wstring& password) override;

    void connect(const std::string& url) override;
    void disconnect() override;
    bool wasRefused() const override;
    void setDisconnectReason(DisconnectReason reason) override { _disconnectReason = reason; }

    void sendMessage(const Bytes& message, Completion completion) override;
    bool isBehind() const override;

private:
    void onSent(bool complete);
    void onError(IWebSocket::Error error);

    const std::unique_ptr<ILogger> _logger;
    const std::shared_ptr<const network::INetworkConnectivity> _way;
    DisconnectReason _disconnectReason = DisconnectReason::ReconnectAfterBackoff;
    // The completions of the messages under way, oldest first. The socket answers in this order.
    std::deque<Completion> _completions;
    // When the last ping was sent, after a long message. Empty when the server has answered.
    std::optional<std::chrono::steady_clock::time_point> _asked;
    const QtOwned<IWebSocket> _socket;
};

} // namespace common
