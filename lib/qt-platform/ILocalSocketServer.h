#pragma once

#include <functional>
#include <string>

// Accepts simple local connections, as soon as it is created. A message does not tell which client has sent
// it.
class ILocalSocketServer {
public:
    // Called on the Qt thread.
    using MessageHandler = std::function<void(std::string message)>;

    virtual ~ILocalSocketServer() = default;

    // Both wait for a running handler, unless the handler itself calls them.
    virtual void clearMessageHandler() = 0;
    virtual void setMessageHandler(MessageHandler handler) = 0;
    // Writes to all connected clients.
    virtual void writeData(const std::string& message) = 0;
};
