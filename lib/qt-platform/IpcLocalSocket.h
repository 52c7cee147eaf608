#pragma once

#include <atomic>
#include <deque>
#include <mutex>
#include <string>
#include <string_view>

#include <QLocalSocket>
#include <QObject>

#include "qt-platform/Handler.h"
#include "qt-platform/IIpcLocalSocket.h"
#include "qt-platform/LocalSocketFrame.h"
#include "qt-platform/QtOwned.h"
#include "system/ClientProcess.h"
#include "windef.h"

class IpcLocalSocket final : public QObject, public IIpcLocalSocket {
public:
    // Makes the connecting side.
    static QtOwned<IIpcLocalSocket> connectTo(const std::string& socketName, const std::string& target,
                                              QThread* thread, EventHandler targetHandler);
    // Makes the accepting side, on the Qt thread. The last argument describes the process that has connected.
    static QtOwned<IIpcLocalSocket> accept(QLocalSocket* socket, const std::string& socketName,
                                           helper::FaultFinder findFault);

    ~IpcLocalSocket() override;

    void connectSocket() override;
    bool isWritable() const override;
    bool isConnected() const override;
    bool isEnabled() const override;
    bool isPending() const override;
    bool writeData(const std::string& message) override;
    bool writeData(const std::string& message, bool synchronous) override;
    std::deque<std::string> takeUnwritten() override;
    void setMessageHandler(MessageHandler handler) override;
    void setTargetHandler(EventHandler handler) override;
    void setDisconnectedHandler(EventHandler handler) override;
    void setErrorHandler(EventHandler handler) override;
    void clearHandlers() override;
    void disable() override;
    std::string socketName() const override;
    std::string target() const override;
    void requestDelete() override;

private:
    IpcLocalSocket(QLocalSocket* socket, std::string socketName, std::string target,
                   EventHandler targetHandler);

    // These functions run on the Qt thread.
    void internalConnect();
    void internalWrite(const QByteArray& message);
    void writeNext(const QByteArray& message);
    void onConnected();
    void onDisconnected();
    void onError(QLocalSocket::LocalSocketError error);
    void onReadyRead();
    void onText(const std::string& text);
    // Whether the process at the other end may use this name.
    bool admits(DWORD process, const std::string& name) const;

    void logMessage(const char* what, std::string_view message) const;

    QLocalSocket* const _socket;
    helper::FaultFinder _findFault;
    frame::Reader _reader;
    bool _reportedIncomplete = false;

    Handler<IIpcLocalSocket*, const std::string&, const std::string&> _messageHandler;
    Handler<IIpcLocalSocket*, const std::string&> _targetHandler;
    Handler<IIpcLocalSocket*, const std::string&> _disconnectedHandler;
    Handler<IIpcLocalSocket*, const std::string&> _errorHandler;

    const std::string _socketName;
    std::string _target;
    mutable std::mutex _targetMutex;
    // Messages of the asynchronous calls.
    std::deque<std::string> _unwritten;
    std::mutex _unwrittenMutex;
    std::atomic<bool> _enabled{true};
    std::atomic<bool> _pending{true};
    std::atomic<bool> _connected;
};
