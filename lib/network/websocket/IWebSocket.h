#pragma once

#include <functional>
#include <map>
#include <string>

#include "network/http/IHTTPConnection.h"
#include "network/socket/ITCPSocket.h"

namespace network {

// A WebSocket of the network client. Lives on the main thread. The main process's link to the servers uses
// Qt's WebSocket instead.
class IWebSocket {
public:
    using Headers = std::map<std::string, std::string>;
    using Completion = std::function<void(ITCPSocket::ErrorCode)>;
    using ReceiveCompletion = std::function<void(ITCPSocket::ErrorCode, Bytes)>;

    virtual ~IWebSocket() = default;

    // The socket is open when the status is `SwitchingProtocols`.
    virtual void Open(const std::string& url, const Headers& headers, HTTPResponseHandler completion) = 0;
    virtual void Open(const std::string& url, HTTPResponseHandler completion) = 0;
    // Sends one binary frame.
    virtual void Send(Bytes payload, Completion completion) = 0;
    // Receives the next data frame. A message can have several. After the other side has closed, the result
    // is `ConnectionClosed`.
    virtual void Receive(ReceiveCompletion completion) = 0;
    // Sends a close frame. The pending Receive ends when the other side has answered.
    virtual void Close(std::function<void()> completion) = 0;
};

} // namespace network
