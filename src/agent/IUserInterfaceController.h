#pragma once

#include "interprocess/IpcMessage.h"

namespace solvane::unattended {

// Sends messages to the agent's tray icon, a process of the user.
class IUserInterfaceController {
public:
    virtual ~IUserInterfaceController() = default;

    // A tray that starts later gets the latest message of each kind.
    virtual bool send(const interprocess::ipcmessages::IpcMessage& message) = 0;
    // Only for the present tray. False when there is none.
    virtual bool sendSync(const interprocess::ipcmessages::IpcMessage& message) = 0;
};

} // namespace solvane::unattended
