#pragma once

#include "interprocess/IpcMessage.h"

namespace solvane::unattended {

// The agent's way to its tray, for whoever has something to tell there.
class IUserInterfaceController {
public:
    virtual ~IUserInterfaceController() = default;

    // A tray that is not there yet gets it when it comes.
    virtual bool send(const interprocess::ipcmessages::IpcMessage& message) = 0;
    // Returns once the message is on its way; false when there is no tray.
    virtual bool sendSync(const interprocess::ipcmessages::IpcMessage& message) = 0;
};

} // namespace solvane::unattended
