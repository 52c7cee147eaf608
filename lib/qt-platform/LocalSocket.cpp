#include "qt-platform/LocalSocket.h"

#include "qt-platform/LocalConnection.h"
#include "qt-platform/Posting.h"

namespace {

Q_LOGGING_CATEGORY(category, "LocalSocket")

constexpr int reconnectIntervalMs = 3000;
constexpr int errorLogIntervalMs = 180'000;
// More than a process reports in days. When there are more, the oldest are dropped.
constexpr std::size_t mostPendingMessages = 10'000;

} // namespace

LocalSocket::LocalSocket(QThread* thread, helper::PeerCheck check) : _check(std::move(check)) {
    _reconnectTimer.setInterval(reconnectIntervalMs);
    connect(&_socket, &QLocalSocket::connected, this, &LocalSocket::onLocalSocketConnected);
    connect(&_socket, &QLocalSocket::bytesWritten, this, &LocalSocket::onBytesWritten);
    connect(&_socket, &QLocalSocket::disconnected, this, &LocalSocket::onLocalSocketDisconnected);
    connect(&_socket, &QLocalSocket::errorOccurred, this, &LocalSocket::onLocalSocketErrorOccured);
    connect(&_socket, &QLocalSocket::readyRead, this, &LocalSocket::onReadyRead);
    connect(&_reconnectTimer, &QTimer::timeout, this, &LocalSocket::internalConnect);
    moveToThread(thread);
}

LocalSocket::~LocalSocket() {
    _socket.disconnect(this);
    awaitReader(_socket);
}

void LocalSocket::connectSocket(const std::string& serverName) {
    post(this, category(), "internalConnect", [this, serverName] {
        _serverName = serverName;
        internalConnect();
    });
}

void LocalSocket::disconnectSocket() {
    post(this, category(), "internalDisconnect", [this] {
        awaitReader(_socket);
        _socket.disconnectFromServer();
    });
}

void LocalSocket::writeData(const std::string& message) {
    post(this, category(), "internalWrite",
         [this, bytes = frame::fromText(message)] { internalWrite(bytes); });
}

void LocalSocket::clearMessageHandler() {
    _messageHandler.set(nullptr);
}

void LocalSocket::setMessageHandler(MessageHandler handler) {
    _messageHandler.set(std::move(handler));
}

void LocalSocket::flush() {
    post(this, category(), "flush", [this] { _socket.flush(); });
}

void LocalSocket::internalConnect() {
    if (_serverName.empty()) return;
    if (!_reconnectTimer.isActive()) _reconnectTimer.start();
    connectToServer(_socket, _serverName);
}

void LocalSocket::internalWrite(const QByteArray& message) {
    if (message.isNull()) {
        qCCritical(category, "Local socket write error occured");
        return;
    }
    _pendingMessages.push_back(message);
    if (_socket.state() == QLocalSocket::ConnectedState) return send(message);

    if (_pendingMessages.size() > mostPendingMessages) {
        qCWarning(category, "Too many messages wait for the server, the oldest is dropped");
        _pendingMessages.pop_front();
    }
    internalConnect();
}

void LocalSocket::send(const QByteArray& message) {
    if (_socket.write(message) == -1) qCCritical(category, "Local socket write error occured");
}

void LocalSocket::onLocalSocketConnected() {
    const auto server = serverOf(_socket);
    if (const auto fault = _check(server); !fault.empty()) {
        qCWarning(category, "Refused to speak to %s at %s: %s", describeProcess(server).c_str(),
                  _serverName.c_str(), fault.c_str());
        return _socket.abort();
    }
    qCInfo(category) << "Connected local socket, number of buffered messages:" << _pendingMessages.size()
                     << ", sending them now";
    _reconnectTimer.stop();
    _reader = {};
    _bytesWritten = 0;
    for (const auto& message : _pendingMessages) send(message);
}

// A message that the server has not read completely is sent again to the next server.
void LocalSocket::onBytesWritten(qint64 count) {
    _bytesWritten += count;
    while (!_pendingMessages.empty() && _bytesWritten >= _pendingMessages.front().size()) {
        _bytesWritten -= _pendingMessages.front().size();
        _pendingMessages.pop_front();
    }
}

void LocalSocket::onLocalSocketDisconnected() {
    qCInfo(category) << "Disconnected local socket: " << _serverName.c_str();
    _reconnectTimer.start();
}

void LocalSocket::onLocalSocketErrorOccured(QLocalSocket::LocalSocketError error) {
    if (_errorLogTimer.isValid() && !_errorLogTimer.hasExpired(errorLogIntervalMs)) return;
    qCInfo(category) << "Local socket anomaly occured: " << error << "-" << _socket.errorString();
    qCDebug(category) << "Socket name:" << _serverName.c_str();
    _errorLogTimer.start();
}

void LocalSocket::onReadyRead() {
    for (std::string message;;) {
        switch (_reader.read(_socket, message)) {
            case frame::Reader::Result::Incomplete:
                return;
            case frame::Reader::Result::Corrupt:
                qCCritical(category, "The server sent a corrupt frame, closing the connection");
                return _socket.abort();
            case frame::Reader::Result::Text:
                if (!message.empty()) _messageHandler(std::move(message));
        }
    }
}
