#include "telemetry/LocalSocketMessageEngine.h"

namespace common {

LocalSocketMessageEngine::LocalSocketMessageEngine(QtOwned<ILocalSocket> socket,
                                                   const std::string& serverName)
    : _socket(std::move(socket)) {
    _socket->connectSocket(serverName);
}

LocalSocketMessageEngine::~LocalSocketMessageEngine() {
    _socket->disconnectSocket();
}

void LocalSocketMessageEngine::send(const std::string& text) {
    _socket->writeData(text);
}

void LocalSocketMessageEngine::setMessageHandler(ILocalSocketMessageHandler* handler) {
    if (!handler) return _socket->clearMessageHandler();
    _socket->setMessageHandler([handler](const std::string& text) { handler->onLocalSocketMessage(text); });
}

void LocalSocketMessageEngine::flush() {
    _socket->flush();
}

} // namespace common
