#pragma once

#include <functional>
#include <string>

// A client's end of a plain local socket: one text for each message, no names exchanged. It keeps itself
// connected, and keeps what is written meanwhile. No call waits for the socket.
class ILocalSocket {
public:
    // Called on the Qt thread.
    using MessageHandler = std::function<void(std::string message)>;

    virtual ~ILocalSocket() = default;

    virtual void connectSocket(const std::string& serverName) = 0;
    // Ends the connection once what was written is out. The socket connects again after a while, like after
    // any end.
    virtual void disconnectSocket() = 0;
    virtual void writeData(const std::string& message) = 0;
    // Both wait for a handler that is running, unless it is the handler itself that calls.
    virtual void clearMessageHandler() = 0;
    virtual void setMessageHandler(MessageHandler handler) = 0;
    virtual void flush() = 0;
};
