#pragma once

#include <string>

#include "agent/UnattendedStopReason.h"
#include "common/events/Delegate.h"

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

// The agent's link to the servers, and what they ask of it. Lives on the main thread.
class ISessionController : public common::Delegate<ISessionControllerDelegate> {
public:
    virtual void start(const std::string& websiteUrl) = 0;
    // The first reason counts, unless a later one is to uninstall. The delegate hears when it is done.
    virtual void stop(common::UnattendedStopReasonType reason) = 0;
    virtual bool isStopping() const = 0;
    // The servers know who we are.
    virtual bool isOnline() const = 0;
    virtual void reconnect() = 0;
    virtual void checkForUpdate() = 0;
    // Moves the link when the region that it leads to is not well.
    virtual void startAwsHealthCheck() = 0;
    virtual void sendError(const std::string& message) = 0;
    virtual void onRemoteSessionStarted() = 0;
    virtual void onRemoteSessionEnded() = 0;
};

} // namespace solvane::unattended
