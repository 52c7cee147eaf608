#pragma once

#include <string>

#include "system/ApplicationType.h"

namespace interprocess {

// Hears of the other processes, which it knows by the names of their kinds. Called on the main thread.
class IIpcControllerClient {
public:
    virtual ~IIpcControllerClient() = default;

    virtual void onIpcListening(const std::string& /*ownName*/) {}
    virtual void onIpcClientConnected(const std::string& /*name*/) {}
    // At once. The other process may be back in a moment.
    virtual void onIpcLinkLost(const std::string& /*name*/) {}
    // Some seconds after a link was lost, if it has not come back. Repeated for as long as a process that
    // this one has asked for cannot be reached.
    virtual void onIpcClientDisconnected(const std::string& /*name*/) {}
    virtual void onIpcClientMessageReceived(const helper::ApplicationType& /*from*/,
                                            const std::string& /*json*/) {}
    // The sender waits until the message is here.
    virtual void onIpcClientSyncMessageReceived(const helper::ApplicationType& from,
                                                const std::string& json) {
        onIpcClientMessageReceived(from, json);
    }
};

} // namespace interprocess
