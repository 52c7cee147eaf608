#pragma once

#include <functional>

#include "qt-platform/IIpcLocalSocket.h"
#include "qt-platform/QtOwned.h"

// Accepts connections from the client's other processes. It listens as soon as it is created, and accepts
// only processes that run an executable of this installation.
class IIpcLocalServer {
public:
    // Called on the Qt thread. It must install the socket's handlers before it returns.
    using NewConnectionHandler = std::function<void(QtOwned<IIpcLocalSocket> socket)>;

    // Waits for a running handler. So does requestDelete.
    virtual void setNewConnectionHandler(NewConnectionHandler handler) = 0;
    // Accepts no new connections. Existing ones stay.
    virtual void disable() = 0;

    // Called when the owning pointer is released.
    virtual void requestDelete() = 0;
    virtual ~IIpcLocalServer() = default;
};
