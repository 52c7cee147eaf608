#pragma once

#include <string>

#include "system/ApplicationType.h"

namespace interprocess {

// Hears what happens on this process's links. Each name is that of a kind of process. Called on the main
// thread.
class IIpcControllerClient {
public:
    virtual ~IIpcControllerClient() = default;

    virtual void onIpcListening(const std::string& /*ownName*/) {}
    virtual void onIpcClientConnected(const std::string& /*name*/) {}
    // Called at once. The link may be back in a moment.
    virtual void onIpcLinkLost(const std::string& /*name*/) {}
    // Called when a lost link has not come back within some seconds, and again and again while a process that
    // was asked for stays away.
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
