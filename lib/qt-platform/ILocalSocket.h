#pragma once

#include <functional>
#include <string>

// The client side of a simple local connection that carries texts. It connects again after each loss, and
// keeps the texts that are written meanwhile. No call waits for the socket.
class ILocalSocket {
public:
    // Called on the Qt thread.
    using MessageHandler = std::function<void(std::string message)>;

    virtual ~ILocalSocket() = default;

    virtual void connectSocket(const std::string& serverName) = 0;
    // Closes the connection after everything is written. The socket connects again after a while.
    virtual void disconnectSocket() = 0;
    virtual void writeData(const std::string& message) = 0;
    // Both wait for a running handler, unless the handler itself calls them.
    virtual void clearMessageHandler() = 0;
    virtual void setMessageHandler(MessageHandler handler) = 0;
    virtual void flush() = 0;
};
