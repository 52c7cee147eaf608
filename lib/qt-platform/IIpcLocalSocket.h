#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>

// A connection between two of the client's processes. The connecting process first sends a hello, the name of
// its process kind. The accepting process stores it as the target. Everything after that is a message.
//
// Every handler is called on the Qt thread and must be quick. A setter, clearHandlers and requestDelete wait
// for a running handler, unless that handler calls them. So never call them while you hold a lock that a
// handler takes.
class IIpcLocalSocket {
public:
    using MessageHandler =
        std::function<void(IIpcLocalSocket* socket, const std::string& target, const std::string& message)>;
    using EventHandler = std::function<void(IIpcLocalSocket* socket, const std::string& target)>;

    // Connects again. A lost connection does not come back by itself.
    virtual void connectSocket() = 0;
    virtual bool isWritable() const = 0;
    virtual bool isConnected() const = 0;
    virtual bool isEnabled() const = 0;
    // True until the first attempt has succeeded or failed.
    virtual bool isPending() const = 0;

    // Writes synchronously.
    virtual bool writeData(const std::string& message) = 0;
    // Returns false without a connection. A synchronous write returns when the Qt thread has written the
    // message. An asynchronous one only hands the message over. Messages leave in the order of the calls.
    virtual bool writeData(const std::string& message, bool synchronous) = 0;
    // Returns the messages that were never written because the other process has gone. Don't call this from a
    // handler.
    virtual std::deque<std::string> takeUnwritten() = 0;

    virtual void setMessageHandler(MessageHandler handler) = 0;
    // For the connecting process: the connection is there, and the hello can be sent. For the accepting
    // process: the hello has arrived.
    virtual void setTargetHandler(EventHandler handler) = 0;
    // Called when a connection ends. A failed attempt calls only the error handler.
    virtual void setDisconnectedHandler(EventHandler handler) = 0;
    virtual void setErrorHandler(EventHandler handler) = 0;
    virtual void clearHandlers() = 0;
    // No handler is called after this. Does not wait for a running one.
    virtual void disable() = 0;

    virtual std::string socketName() const = 0;
    virtual std::string target() const = 0;

    // Called when the owning pointer is released.
    virtual void requestDelete() = 0;
    virtual ~IIpcLocalSocket() = default;
};
