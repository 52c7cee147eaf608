#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>

// One link between two of the client's processes. The connecting side's first message is its hello, the name
// of its process kind; the accepting side takes it as the target, and everything later is a message.
//
// Every handler is called on the Qt thread and must be quick. A setter, clearHandlers and requestDelete wait
// for a handler that is running (unless it is the handler itself that calls), so never call them while you
// hold a lock that one of the handlers takes.
class IIpcLocalSocket {
public:
    using MessageHandler =
        std::function<void(IIpcLocalSocket* socket, const std::string& target, const std::string& message)>;
    using EventHandler = std::function<void(IIpcLocalSocket* socket, const std::string& target)>;

    // Connects again; a link that is lost does not come back by itself.
    virtual void connectSocket() = 0;
    virtual bool isWritable() const = 0;
    virtual bool isConnected() const = 0;
    virtual bool isEnabled() const = 0;
    // True until the first attempt has succeeded or failed.
    virtual bool isPending() const = 0;

    // The synchronous form.
    virtual bool writeData(const std::string& message) = 0;
    // False when there is no connection to write to. A synchronous write returns once the Qt thread has
    // written the message; otherwise true only says that it was handed over. Messages leave in the order of
    // the calls.
    virtual bool writeData(const std::string& message, bool synchronous) = 0;
    // What was handed over and can't be written any more, since the other end has gone. From then on it is
    // the caller's again. Not for handlers.
    virtual std::deque<std::string> takeUnwritten() = 0;

    virtual void setMessageHandler(MessageHandler handler) = 0;
    // On the connecting side: the connection is made, time for the hello. On the accepting side: the hello
    // has come.
    virtual void setTargetHandler(EventHandler handler) = 0;
    // The end of a connection. An attempt that fails calls the error handler only.
    virtual void setDisconnectedHandler(EventHandler handler) = 0;
    virtual void setErrorHandler(EventHandler handler) = 0;
    virtual void clearHandlers() = 0;
    // From now on no handler is called. Does not wait for one that is running.
    virtual void disable() = 0;

    virtual std::string socketName() const = 0;
    virtual std::string target() const = 0;

    // What the owning pointer does when it is released.
    virtual void requestDelete() = 0;
    virtual ~IIpcLocalSocket() = default;
};
