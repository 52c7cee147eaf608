#pragma once

#include <string>

#include "application/Application.h"

namespace rc {

// The remote control of one session. It lives in the session's process, on the main thread, and the two tell
// each other IpcMessage records as JSON text, in direct calls: onIpcMessage is the way in, the delegate's
// sendMessage the way out, from ApplicationType::RemoteControl to the kind of the process.
//
// The session makes one when the service has accepted it, so a new one after each reconnect, sets itself as
// the delegate, calls start once and then sends StartRemoteControlRequest. It lets go of it with
// StopRemoteControl.
class IRCApplication : public common::Application {
public:
    using Application::Application;

    virtual void onIpcMessage(const std::string& json) = 0;
};

} // namespace rc
