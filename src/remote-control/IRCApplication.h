#pragma once

#include <string>

#include "application/Application.h"

namespace rc {

// The remote control of one session. It lives in the main process, on the main thread. Both exchange
// IpcMessage records as JSON texts by direct calls: onIpcMessage receives them, and the delegate's
// sendMessage sends them, from ApplicationType::RemoteControl to the kind of the process.
//
// The session makes a new one each time the servers have accepted it. It sets itself as the delegate, calls
// start once, and then sends StartRemoteControlRequest. StopRemoteControl ends it.
class IRCApplication : public common::Application {
public:
    using Application::Application;

    virtual void onIpcMessage(const std::string& json) = 0;
};

} // namespace rc
