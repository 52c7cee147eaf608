/*
 * Serves a named local socket and exchanges framed text messages with its clients. The public
 * methods hand their work to the given thread through post(), and the signals of the server and
 * its sockets arrive there too, so the connection list needs no lock. An admitted client gets an
 * entry with its own frame reader. Its bytes pass through that reader to the message handler, and
 * writeData() sends one frame to each connected client. The entry goes when the socket reports its
 * disconnection.
 */
#include "qt-platform/LocalSocketServer.h"

#include <algorithm>

#include <QLocalSocket>

#include "qt-platform/Posting.h"

namespace {

Q_LOGGING_CATEGORY(category, "LocalSocketServer")

} // namespace

// Returns before the server listens: listening is queued for the thread, and a failure shows only
// in the log. The move to the thread takes _server along because it is a child of this object.
LocalSocketServer::LocalSocketServer(QThread* thread, const std::string& name, helper::PeerCheck check)
    : _name(name), _check(std::move(check)) {
    connect(&_server, &QLocalServer::newConnection, this, &LocalSocketServer::onNewConnection);
    moveToThread(thread);
    post(this, category(), "internalListen", [this] { internalListen(); });
}

LocalSocketServer::~LocalSocketServer() {
    qCInfo(category, "Destroy LocalSocketServer.");
    // The sockets live on until _server is destroyed, which comes after _connections is gone. A
    // disconnected signal at that time would make onDisconnected() search a dead list.
    for (const auto& connection : _connections) connection.socket->disconnect(this);
}

void LocalSocketServer::clearMessageHandler() {
    _messageHandler.set(nullptr);
}

void LocalSocketServer::setMessageHandler(MessageHandler handler) {
    _messageHandler.set(std::move(handler));
}

void LocalSocketServer::writeData(const std::string& message) {
    // The frame is built once, on the caller's thread. The queued call keeps its own copy, so the
    // caller's string may go.
    post(this, category(), "internalWriteData",
         [this, bytes = frame::fromText(message)] { internalWriteData(bytes); });
}

void LocalSocketServer::internalListen() {
    if (_server.listen(_name)) {
        qCInfo(category, "Socket server is listening.");
        return;
    }
    qCCritical(category) << "Failed to start socket server listening, error:" << _server.errorString();
    // Only a name that is in use gets a second attempt. After any other error the server stays
    // without a listener.
    if (_server.serverError() != QAbstractSocket::AddressInUseError) return;
    if (_server.listenAfterDead(_name, _check)) {
        qCInfo(category, "Successfully removed used socket server, socket server is listening");
    } else {
        qCCritical(category) << "Failed to start socket server listening for the second time, error:"
                             << _server.errorString();
    }
}

void LocalSocketServer::internalWriteData(const QByteArray& message) {
    for (const auto& [socket, reader] : _connections) {
        if (socket->state() != QLocalSocket::ConnectedState) {
            qCCritical(category, "Local socket write failed because the socket is not in connected state");
        } else if (message.isNull() || socket->write(message) == -1) {
            qCCritical(category, "Local socket write error occured");
        }
    }
}

void LocalSocketServer::onNewConnection() {
    // One signal can stand for several waiting clients, so this takes them until none is left.
    while (auto* const socket = _server.nextAdmitted(_check)) {
        qCInfo(category, "New local socket connection.");
        _connections.push_back({socket, {}});
        connect(socket, &QLocalSocket::readyRead, this, [this, socket] { onReadyRead(socket); });
        connect(socket, &QLocalSocket::disconnected, this, [this, socket] { onDisconnected(socket); });
    }
}

void LocalSocketServer::onReadyRead(QLocalSocket* socket) {
    const auto connection = find(socket);
    if (connection == _connections.end()) return;
    // One signal can bring several frames, or just a part of one. The loop ends when the reader
    // needs more bytes, and the reader stays in the entry until the next signal.
    for (std::string message;;) {
        switch (connection->reader.read(*socket, message)) {
            case frame::Reader::Result::Incomplete:
                return;
            case frame::Reader::Result::Corrupt:
                qCCritical(category, "A client sent a corrupt frame, closing its connection");
                // abort() can report the disconnection at once, and onDisconnected() then erases
                // this entry. The iterator must not be used afterwards.
                return socket->abort();
            case frame::Reader::Result::Text:
                if (!message.empty()) _messageHandler(std::move(message));
        }
    }
}

void LocalSocketServer::onDisconnected(QLocalSocket* socket) {
    qCInfo(category, "Socket disconnected.");
    const auto connection = find(socket);
    if (connection != _connections.end()) {
        _connections.erase(connection);
    } else {
        qCWarning(category, "Could not remove socket connection from connection list.");
    }
    // This runs inside the socket's own signal, so the socket can only be deleted later.
    socket->deleteLater();
}

std::vector<LocalSocketServer::Connection>::iterator LocalSocketServer::find(const QLocalSocket* socket) {
    return std::find_if(_connections.begin(), _connections.end(),
                        [socket](const Connection& connection) { return connection.socket == socket; });
}
