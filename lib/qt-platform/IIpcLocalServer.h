#pragma once

#include <functional>

#include "qt-platform/IIpcLocalSocket.h"
#include "qt-platform/QtOwned.h"

// A process's door for the others. It listens from its creation on, and lets in only processes that run an
// executable of this installation.
class IIpcLocalServer {
public:
    // Called on the Qt thread; installs the socket's handlers before it returns.
    using NewConnectionHandler = std::function<void(QtOwned<IIpcLocalSocket> socket)>;

    // Waits for a handler that is running, like requestDelete.
    virtual void setNewConnectionHandler(NewConnectionHandler handler) = 0;
    // No new connections from now on; those that were accepted stay.
    virtual void disable() = 0;

    // What the owning pointer does when it is released.
    virtual void requestDelete() = 0;
    virtual ~IIpcLocalServer() = default;
};
