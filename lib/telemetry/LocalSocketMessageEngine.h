#pragma once

#include <string>

#include "qt-platform/ILocalSocket.h"
#include "qt-platform/QtOwned.h"

namespace common {

// Gets the messages of the logger process, such as a failed upload. Called on the Qt thread.
class ILocalSocketMessageHandler {
public:
    virtual ~ILocalSocketMessageHandler() = default;

    virtual void onLocalSocketMessage(const std::string& text) = 0;
};

// The connection to the logger process. Destroy it before the Qt platform stops.
class LocalSocketMessageEngine final {
public:
    LocalSocketMessageEngine(QtOwned<ILocalSocket> socket, const std::string& serverName);
    ~LocalSocketMessageEngine();

    void send(const std::string& text);
    // Null removes the handler. The former handler is not called after this has returned.
    void setMessageHandler(ILocalSocketMessageHandler* handler);
    void flush();

private:
    const QtOwned<ILocalSocket> _socket;
};

} // namespace common
