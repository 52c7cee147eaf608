/*
 * Declares a WebSocket client that keeps two things between calls: the TCP socket and whether it
 * may still count as open. Open must succeed before frames are sent or received, and the private
 * methods are the steps that its callbacks run through.
 */
#pragma once

#include <memory>

#include "common/logging/Logger.h"
#include "network/URL.h"
#include "network/websocket/IWebSocket.h"
#include "network/websocket/WebSocketFrame.h"

namespace network {

class AsyncTCPSocket;
struct SocketServices;

// A WebSocket (RFC 6455, version 13) without extensions. It answers pings by itself.
class AsyncWebSocket final : public IWebSocket, public std::enable_shared_from_this<AsyncWebSocket> {
public:
    // Create it with make_shared: Open and Receive call shared_from_this(), which throws without
    // an owner.
    explicit AsyncWebSocket(const SocketServices& services);
    ~AsyncWebSocket() override;

    void Open(const std::string& url, const Headers& headers, HTTPResponseHandler completion) override;
    void Open(const std::string& url, HTTPResponseHandler completion) override;
    void Send(Bytes payload, Completion completion) override;
    void Receive(ReceiveCompletion completion) override;
    void Close(std::function<void()> completion) override;

private:
    using ErrorCode = ITCPSocket::ErrorCode;

    void upgrade(const URL& url, const Headers& headers, const HTTPResponseHandler& completion);
    // Returns the status for the caller, which differs from the given one when the key's answer is
    // wrong.
    HTTPStatusCode examine(HTTPStatusCode status, const IHTTPResponse* answer, const std::string& key);
    void sendFrame(Opcode opcode, const Bytes& payload, Completion completion);
    void receivePayload(const FrameHeader& header, ReceiveCompletion completion);
    void onFrame(Opcode opcode, Bytes payload, const ReceiveCompletion& completion);
    void end(ErrorCode code, const ReceiveCompletion& completion);

    common::Logger _logger{"AsyncWebSocket"};
    // Shared with the HTTP connection that carries the upgrade request.
    const std::shared_ptr<AsyncTCPSocket> _socket;
    // True until a close frame is sent.
    bool _isOpen = false;
};

} // namespace network
