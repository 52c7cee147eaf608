#pragma once

#include "agent/UnattendedStopReason.h"

namespace solvane::unattended {

// What SessionController asks of the agent's application.
class ISessionControllerDelegate {
public:
    virtual ~ISessionControllerDelegate() = default;

    // The link is closed for good, and the agent must quit.
    virtual void sessionControllerStopped(const common::UnattendedStopReason& reason) = 0;
    // Uses "params.json" in the work folder. False without it, or if a session is running.
    virtual bool startRemoteSession() = 0;
    // Another technician takes over.
    virtual void stopRemoteSession() = 0;
};

} // namespace solvane::unattended
