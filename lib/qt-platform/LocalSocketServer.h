/*
 * Declares a local socket server that lives on a Qt thread and keeps one frame reader for each
 * client. Callers use the interface, whose work is queued for that thread, while the private
 * methods run there.
 */
#pragma once

#include <string>
#include <vector>

#include <QObject>

#include "qt-platform/Handler.h"
#include "qt-platform/ILocalSocketServer.h"
#include "qt-platform/LocalSocketFrame.h"
#include "qt-platform/UniqueLocalServer.h"

class LocalSocketServer final : public QObject, public ILocalSocketServer {
public:
    LocalSocketServer(QThread* thread, const std::string& name, helper::PeerCheck check);
    ~LocalSocketServer() override;

    void clearMessageHandler() override;
    void setMessageHandler(MessageHandler handler) override;
    void writeData(const std::string& message) override;

private:
    // The reader belongs to one socket because a frame may arrive in pieces. Sharing it would mix
    // the bytes of different clients.
    struct Connection {
        QLocalSocket* socket;
        frame::Reader reader;
    };

    // All members but the handler are used on the Qt thread.
    void internalListen();
    void internalWriteData(const QByteArray& message);
    void onNewConnection();
    void onReadyRead(QLocalSocket* socket);
    void onDisconnected(QLocalSocket* socket);
    std::vector<Connection>::iterator find(const QLocalSocket* socket);

    const std::string _name;
    const helper::PeerCheck _check;
    // Declared before _connections and so destroyed after it, together with the sockets.
    UniqueLocalServer _server{this};
    // In the order of their arrival. The server owns the sockets.
    std::vector<Connection> _connections;
    Handler<std::string> _messageHandler;
};
