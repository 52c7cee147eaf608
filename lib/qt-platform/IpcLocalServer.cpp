#include "qt-platform/IpcLocalServer.h"

#include <QLocalSocket>
#include <QTimer>

#include "qt-platform/IpcLocalSocket.h"
#include "qt-platform/LocalConnection.h"
#include "qt-platform/Posting.h"

namespace {

Q_LOGGING_CATEGORY(category, "IpcLocalServer")

constexpr int nextListenMs = 1000;

// What speaks against a client, if anything does.
const char* findFault(const QLocalSocket& connection) {
    if (!isInstallationProcess(connection)) return "it lies outside of this installation";
    if (!isPermittedUser(connection)) return "its user has no part in this session";
    return nullptr;
}

} // namespace

QtOwned<IIpcLocalServer> IpcLocalServer::create(const std::string& name, QThread* thread,
                                                NewConnectionHandler handler) {
    auto* const server = new IpcLocalServer(name, std::move(handler));
    server->moveToThread(thread);
    post(server, category(), "internalListen", [server] { server->internalListen(); });
    return {server, [](IIpcLocalServer* released) { released->requestDelete(); }};
}

IpcLocalServer::IpcLocalServer(std::string name, NewConnectionHandler handler)
    : _name(std::move(name)), _newConnectionHandler(std::move(handler)) {
    connect(&_server, &QLocalServer::newConnection, this, &IpcLocalServer::onNewConnection);
}

void IpcLocalServer::setNewConnectionHandler(NewConnectionHandler handler) {
    _newConnectionHandler.set(std::move(handler));
}

void IpcLocalServer::disable() {
    _enabled = false;
    post(this, category(), "internalClose", [this] { _server.close(); });
}

void IpcLocalServer::requestDelete() {
    _newConnectionHandler.set(nullptr);
    deleteLater();
}

void IpcLocalServer::internalListen() {
    if (!_enabled) return;
    if (!_server.listen(_name) && _server.serverError() == QAbstractSocket::AddressInUseError) {
        qCInfo(category) << "Address " << _name.c_str() << " already in use. Try removing server.";
        _server.listenAfterDead(_name);
    }
    if (_server.isListening()) {
        qCInfo(category) << "Socket server is listening on " << _name.c_str()
                         << " full name: " << _server.fullServerName();
    } else {
        qCCritical(category) << "Failed to start socket server listening, error: " << _server.errorString();
        // Its holder may be a process that is about to end.
        QTimer::singleShot(nextListenMs, this, [this] { internalListen(); });
    }
}

void IpcLocalServer::onNewConnection() {
    while (auto* const connection = _server.nextPendingConnection()) {
        const auto* const reason = _enabled ? findFault(*connection) : "this process is about to end";
        if (reason) {
            qCWarning(category, "Refused a connection to %s by %s: %s", _name.c_str(),
                      describeClient(*connection).c_str(), reason);
            delete connection;
            continue;
        }
        _newConnectionHandler(IpcLocalSocket::accept(connection, _name));
    }
}
