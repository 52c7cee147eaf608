#pragma once

#include "interprocess/IpcMessage.h"

namespace solvane::unattended {

// The agent's way to its tray, for whoever has something to tell there.
class IUserInterfaceController {
public:
    virtual ~IUserInterfaceController() = default;

    // Each tray that comes later is told the latest message of each kind, too.
    virtual bool send(const interprocess::ipcmessages::IpcMessage& message) = 0;
    // Returns once the message is on its way; false when there is no tray.
    virtual bool sendSync(const interprocess::ipcmessages::IpcMessage& message) = 0;
};

} // namespace solvane::unattended
