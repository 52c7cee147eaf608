#pragma once

#include <string>

#include "qt-platform/ILocalSocket.h"
#include "qt-platform/QtOwned.h"

namespace common {

// Hears what the logger process has to say, such as a failed upload. Called on the Qt thread.
class ILocalSocketMessageHandler {
public:
    virtual ~ILocalSocketMessageHandler() = default;

    virtual void onLocalSocketMessage(const std::string& text) = 0;
};

// The connection to the logger process. Must be gone before the Qt platform stops.
class LocalSocketMessageEngine final {
public:
    LocalSocketMessageEngine(QtOwned<ILocalSocket> socket, const std::string& serverName);
    ~LocalSocketMessageEngine();

    void send(const std::string& text);
    // Null for none. The previous handler is not called any more once this has returned.
    void setMessageHandler(ILocalSocketMessageHandler* handler);
    void flush();

private:
    const QtOwned<ILocalSocket> _socket;
};

} // namespace common
