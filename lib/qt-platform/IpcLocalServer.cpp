#include "qt-platform/IpcLocalServer.h"

#include <QLocalSocket>
#include <QTimer>

#include "qt-platform/IpcLocalSocket.h"
#include "qt-platform/Posting.h"
#include "system/ClientProcess.h"

namespace {

Q_LOGGING_CATEGORY(category, "IpcLocalServer")

constexpr int nextListenMs = 1000;

// A server's name begins with the kind of its process: "Attended_1234".
helper::ApplicationType kindOf(const std::string& serverName) {
    return helper::toApplicationType(serverName.substr(0, serverName.find('_')));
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
        _server.listenAfterDead(_name, helper::checkFor(kindOf(_name)));
    }
    if (_server.isListening()) {
        qCInfo(category) << "Socket server is listening on " << _name.c_str()
                         << " full name: " << _server.fullServerName();
    } else {
        qCCritical(category) << "Failed to start socket server listening, error: " << _server.errorString();
        // The name may belong to a process that is about to end.
        QTimer::singleShot(nextListenMs, this, [this] { internalListen(); });
    }
}

void IpcLocalServer::onNewConnection() {
    helper::FaultFinder findFault;
    const auto check = [&](DWORD client) {
        findFault = helper::lookAt(client);
        return _enabled ? findFault(helper::ApplicationType::None) : "this process is about to end";
    };
    while (auto* const connection = _server.nextAdmitted(check))
        _newConnectionHandler(IpcLocalSocket::accept(connection, _name, findFault));
}
