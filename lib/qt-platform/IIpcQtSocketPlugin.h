#pragma once

#include <string>

#include "qt-platform/IIpcLocalServer.h"
#include "qt-platform/IIpcLocalSocket.h"
#include "qt-platform/QtOwned.h"

class QThread;

// Makes the connections between the client's processes. A socket finds its server by name, which is unique on
// the computer.
class IIpcQtSocketPlugin {
public:
    // Sets the thread of all sockets and servers. The platform calls this once.
    virtual void initThread(QThread* mainThread) = 0;
    virtual ~IIpcQtSocketPlugin() = default;

    // Starts to connect at once. The target is the process kind of the other side.
    virtual QtOwned<IIpcLocalSocket> createIpcLocalSocket(
        const std::string& name, const std::string& target,
        IIpcLocalSocket::EventHandler targetHandler) const = 0;
    virtual QtOwned<IIpcLocalServer> createIpcLocalServer(
        const std::string& name, IIpcLocalServer::NewConnectionHandler newConnectionHandler) const = 0;
};
