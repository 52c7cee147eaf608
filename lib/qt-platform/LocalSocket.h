#pragma once

#include <deque>
#include <string>

#include <QElapsedTimer>
#include <QLocalSocket>
#include <QObject>
#include <QTimer>

#include "qt-platform/Handler.h"
#include "qt-platform/ILocalSocket.h"
#include "qt-platform/LocalSocketFrame.h"
#include "system/ClientProcess.h"

class LocalSocket final : public QObject, public ILocalSocket {
public:
    LocalSocket(QThread* thread, helper::PeerCheck check);
    ~LocalSocket() override;

    void connectSocket(const std::string& serverName) override;
    void disconnectSocket() override;
    void writeData(const std::string& message) override;
    void clearMessageHandler() override;
    void setMessageHandler(MessageHandler handler) override;
    void flush() override;

private:
    // All members but the handler are used on the Qt thread.
    void internalConnect();
    void internalWrite(const QByteArray& message);
    void send(const QByteArray& message);
    void onLocalSocketConnected();
    void onBytesWritten(qint64 count);
    void onLocalSocketDisconnected();
    void onLocalSocketErrorOccured(QLocalSocket::LocalSocketError error);
    void onReadyRead();

    const helper::PeerCheck _check;
    QLocalSocket _socket{this};
    std::string _serverName;
    // The frames that are not written yet, oldest first, and the number of written bytes of the first one.
    std::deque<QByteArray> _pendingMessages;
    qint64 _bytesWritten = 0;
    frame::Reader _reader;
    QElapsedTimer _errorLogTimer;
    QTimer _reconnectTimer{this};
    Handler<std::string> _messageHandler;
};
