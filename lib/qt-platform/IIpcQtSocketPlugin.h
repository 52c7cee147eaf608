#pragma once

#include <string>

#include "qt-platform/IIpcLocalServer.h"
#include "qt-platform/IIpcLocalSocket.h"
#include "qt-platform/QtOwned.h"

class QThread;

// Makes the links between the client's processes. A server's name is unique on the machine; a socket finds it
// by that name.
class IIpcQtSocketPlugin {
public:
    // The thread on which sockets and servers are placed; recorded once by the platform.
    virtual void initThread(QThread* mainThread) = 0;
    virtual ~IIpcQtSocketPlugin() = default;

    // Starts to connect at once. The target is the peer's process kind.
    virtual QtOwned<IIpcLocalSocket> createIpcLocalSocket(
        const std::string& name, const std::string& target,
        IIpcLocalSocket::EventHandler targetHandler) const = 0;
    virtual QtOwned<IIpcLocalServer> createIpcLocalServer(
        const std::string& name, IIpcLocalServer::NewConnectionHandler newConnectionHandler) const = 0;
};
