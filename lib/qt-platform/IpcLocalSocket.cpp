#include "qt-platform/IpcLocalSocket.h"

#include <iostream>

#include <boost/assert.hpp>

#include <QThread>

#include "common/logging/Logger.h"
#include "common/logging/Masking.h"
#include "qt-platform/LocalConnection.h"
#include "qt-platform/Posting.h"

namespace {

Q_LOGGING_CATEGORY(category, "IpcLocalSocket")

// The longest text of a log line.
constexpr std::size_t longestShown = 16'000;

QtOwned<IIpcLocalSocket> own(IpcLocalSocket* socket) {
    return {socket, [](IIpcLocalSocket* released) { released->requestDelete(); }};
}

} // namespace

QtOwned<IIpcLocalSocket> IpcLocalSocket::connectTo(const std::string& socketName, const std::string& target,
                                                   QThread* thread, EventHandler targetHandler) {
    std::cout << ">>creating a socket:" << socketName << std::endl;
    auto* const socket = new IpcLocalSocket(new QLocalSocket, socketName, target, std::move(targetHandler));
    socket->moveToThread(thread);
    socket->connectSocket();
    return own(socket);
}

QtOwned<IIpcLocalSocket> IpcLocalSocket::accept(QLocalSocket* socket, const std::string& socketName,
                                                helper::FaultFinder findFault) {
    auto* const accepted = new IpcLocalSocket(socket, socketName, {}, nullptr);
    accepted->_findFault = std::move(findFault);
    return own(accepted);
}

IpcLocalSocket::IpcLocalSocket(QLocalSocket* socket, std::string socketName, std::string target,
                               EventHandler targetHandler)
    : _socket(socket),
      _targetHandler(std::move(targetHandler)),
      _socketName(std::move(socketName)),
      _target(std::move(target)),
      _connected(socket->state() == QLocalSocket::ConnectedState) {
    _socket->setParent(this);
    connect(_socket, &QLocalSocket::readyRead, this, &IpcLocalSocket::onReadyRead);
    connect(_socket, &QLocalSocket::errorOccurred, this, &IpcLocalSocket::onError);
    connect(_socket, &QLocalSocket::connected, this, &IpcLocalSocket::onConnected);
    connect(_socket, &QLocalSocket::disconnected, this, &IpcLocalSocket::onDisconnected);
}

IpcLocalSocket::~IpcLocalSocket() {
    _socket->disconnect(this);
    finishWriting(*_socket);
}

void IpcLocalSocket::connectSocket() {
    post(this, category(), "internalConnect", [this] { internalConnect(); });
}

bool IpcLocalSocket::isWritable() const {
    return _connected && _enabled;
}

bool IpcLocalSocket::isConnected() const {
    return _connected;
}

bool IpcLocalSocket::isEnabled() const {
    return _enabled;
}

bool IpcLocalSocket::isPending() const {
    return _pending;
}

bool IpcLocalSocket::writeData(const std::string& message) {
    return writeData(message, true);
}

bool IpcLocalSocket::writeData(const std::string& message, bool synchronous) {
    if (!_connected) {
        qCCritical(category) << "Socket invalid. _socketName: " << _socketName.c_str();
        BOOST_ASSERT_MSG(false, "Writing data to invalid socket");
        return false;
    }
    logMessage("internalwrite to:", message);
    auto bytes = frame::fromText(message);
    if (bytes.isNull()) {
        qCCritical(category) << "A message of" << message.size() << "bytes is too long to be sent";
        return false;
    }
    if (!synchronous) {
        const std::lock_guard lock(_unwrittenMutex);
        _unwritten.push_back(message);
        return post(this, category(), "writeNext", [this, bytes = std::move(bytes)] { writeNext(bytes); });
    }

    auto write = [this, bytes = std::move(bytes)] { internalWrite(bytes); };
    if (QThread::currentThread() == thread()) {
        write();
        return true;
    }
    return thread()->isRunning() &&
           QMetaObject::invokeMethod(this, std::move(write), Qt::BlockingQueuedConnection);
}

std::deque<std::string> IpcLocalSocket::takeUnwritten() {
    const std::lock_guard lock(_unwrittenMutex);
    return std::exchange(_unwritten, {});
}

void IpcLocalSocket::setMessageHandler(MessageHandler handler) {
    _messageHandler.set(std::move(handler));
}

void IpcLocalSocket::setTargetHandler(EventHandler handler) {
    _targetHandler.set(std::move(handler));
}

void IpcLocalSocket::setDisconnectedHandler(EventHandler handler) {
    _disconnectedHandler.set(std::move(handler));
}

void IpcLocalSocket::setErrorHandler(EventHandler handler) {
    _errorHandler.set(std::move(handler));
}

void IpcLocalSocket::clearHandlers() {
    _messageHandler.set(nullptr);
    _targetHandler.set(nullptr);
    _disconnectedHandler.set(nullptr);
    _errorHandler.set(nullptr);
}

void IpcLocalSocket::disable() {
    qCDebug(category) << "disable socket to: " << target().c_str();
    _enabled = false;
}

std::string IpcLocalSocket::socketName() const {
    return _socketName;
}

std::string IpcLocalSocket::target() const {
    const std::lock_guard lock(_targetMutex);
    return _target;
}

void IpcLocalSocket::requestDelete() {
    qCDebug(category, "IpcLocalSocket::requestDelete");
    clearHandlers();
    deleteLater();
}

void IpcLocalSocket::internalConnect() {
    if (_socket->state() != QLocalSocket::UnconnectedState) return;
    qCInfo(category) << "socket connecting to " << _socketName.c_str();
    _reader = {};
    connectToServer(*_socket, _socketName);
}

void IpcLocalSocket::internalWrite(const QByteArray& message) {
    _socket->write(message);
    _socket->flush();
}

// Only a failed write proves that the other process has gone: the Qt thread may learn of the disconnection
// later.
void IpcLocalSocket::writeNext(const QByteArray& message) {
    const std::lock_guard lock(_unwrittenMutex);
    if (!_connected || _unwritten.empty()) return;
    internalWrite(message);
    if (_connected) _unwritten.pop_front();
}

// Checks the other process before anything is sent: another program could have taken the name.
void IpcLocalSocket::onConnected() {
    _pending = false;
    const auto target = this->target();
    const auto server = serverOf(*_socket);
    _findFault = helper::lookAt(server);
    if (!admits(server, target)) {
        _socket->abort();
        if (_enabled) _errorHandler(this, target);
        return;
    }
    _connected = true;
    if (_enabled && !target.empty()) _targetHandler(this, target);
}

bool IpcLocalSocket::admits(DWORD process, const std::string& name) const {
    const auto fault = _findFault(helper::toApplicationType(name));
    if (fault.empty()) return true;
    qCWarning(category, "Refused %s as %s on %s: %s", describeProcess(process).c_str(), name.c_str(),
              _socketName.c_str(), fault.c_str());
    return false;
}

void IpcLocalSocket::onDisconnected() {
    _pending = false;
    if (!_connected.exchange(false)) return;
    qCInfo(category, "onDisconnected");
    if (_enabled) _disconnectedHandler(this, target());
}

void IpcLocalSocket::onError(QLocalSocket::LocalSocketError error) {
    _pending = false;
    // onDisconnected reports this.
    if (error == QLocalSocket::PeerClosedError) return;
    if (_enabled) _errorHandler(this, target());
    qCWarning(category) << "Socket error, _socketName: " << _socketName.c_str() << ", error: " << error
                        << " fullServerName: " << _socket->fullServerName();
}

void IpcLocalSocket::onReadyRead() {
    for (std::string text;;) {
        switch (_reader.read(*_socket, text)) {
            case frame::Reader::Result::Incomplete:
                // Log this once for each frame: a large frame arrives in hundreds of pieces.
                if (_reader.isInsideText() && !std::exchange(_reportedIncomplete, true)) {
                    qCWarning(category, "message was empty");
                }
                return;
            case frame::Reader::Result::Corrupt:
                qCCritical(category) << "corrupt frame from:" << target().c_str()
                                     << ", closing the connection";
                return _socket->abort();
            case frame::Reader::Result::Text:
                _reportedIncomplete = false;
                logMessage("onReadyRead from:", text);
                if (text.empty()) {
                    qCWarning(category, "message was empty");
                } else {
                    onText(text);
                }
        }
    }
}

void IpcLocalSocket::onText(const std::string& text) {
    if (!_enabled) return;
    const auto sender = target();
    if (!sender.empty()) return _messageHandler(this, sender, text);

    // The first text of an accepted connection is the hello. It is ignored until a handler is set.
    if (!_targetHandler) return;
    if (!admits(clientOf(*_socket), text)) return _socket->abort();
    {
        const std::lock_guard lock(_targetMutex);
        _target = text;
    }
    qCInfo(category) << "Setting target to " << text.c_str();
    _targetHandler(this, text);
}

// Masking takes time, so only do it when the log shows the message.
void IpcLocalSocket::logMessage(const char* what, std::string_view message) const {
    static const common::Logger logger("IpcLocalSocket");
    if (logger.level() > common::ILogger::Level::Debug) return;
    qCDebug(category) << what << target().c_str() << " on:" << _socketName.c_str()
                      << " message:" << common::maskJson(message.substr(0, longestShown)).c_str();
}
