#pragma once

#include <functional>
#include <map>
#include <string>

#include "network/http/IHTTPConnection.h"
#include "network/socket/ITCPSocket.h"

namespace network {

// One WebSocket. Lives on the main thread. The servers' own link does not use it: that has Qt's.
class IWebSocket {
public:
    using Headers = std::map<std::string, std::string>;
    using Completion = std::function<void(ITCPSocket::ErrorCode)>;
    using ReceiveCompletion = std::function<void(ITCPSocket::ErrorCode, Bytes)>;

    virtual ~IWebSocket() = default;

    // It is open when the status is `SwitchingProtocols`.
    virtual void Open(const std::string& url, const Headers& headers, HTTPResponseHandler completion) = 0;
    virtual void Open(const std::string& url, HTTPResponseHandler completion) = 0;
    // One binary frame.
    virtual void Send(Bytes payload, Completion completion) = 0;
    // The next frame with data: a message may come in several. `ConnectionClosed` after a goodbye.
    virtual void Receive(ReceiveCompletion completion) = 0;
    // Says goodbye. Whoever receives hears when the other side has answered.
    virtual void Close(std::function<void()> completion) = 0;
};

} // namespace network
