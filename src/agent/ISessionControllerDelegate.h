#pragma once

#include "agent/UnattendedStopReason.h"

namespace solvane::unattended {

// The agent's application, as its link asks for it.
class ISessionControllerDelegate {
public:
    virtual ~ISessionControllerDelegate() = default;

    // The link has ended for good, and the agent is to do the same.
    virtual void sessionControllerStopped(const common::UnattendedStopReason& reason) = 0;
    // With the parameters that lie in the work folder. False when there are none, or a session runs.
    virtual bool startRemoteSession() = 0;
    // Only another session takes over: false for every other reason.
    virtual bool stopRemoteSession(const common::UnattendedStopReason& reason) = 0;
};

} // namespace solvane::unattended
