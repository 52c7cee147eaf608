#pragma once

#include <functional>
#include <string>

// Accepts plain local sockets. It listens from its creation on; a message does not tell which client sent it.
class ILocalSocketServer {
public:
    // Called on the Qt thread.
    using MessageHandler = std::function<void(std::string message)>;

    virtual ~ILocalSocketServer() = default;

    // Both wait for a handler that is running, unless it is the handler itself that calls.
    virtual void clearMessageHandler() = 0;
    virtual void setMessageHandler(MessageHandler handler) = 0;
    // To every client that is connected.
    virtual void writeData(const std::string& message) = 0;
};
