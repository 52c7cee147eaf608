#pragma once

#include <string>

namespace solvane::unattended {

// A job for the remote-execution runner.
struct RemoteExecutionRequest {
    std::string name;
    std::string runId;
    std::string hostId;
    // The job's credential.
    std::string token;
};

// Starts a runner for each job. Lives on the main thread.
class IRemoteExecutionController {
public:
    virtual ~IRemoteExecutionController() = default;

    virtual void run(const RemoteExecutionRequest& request) = 0;
    // Starts all queued jobs, in their order.
    virtual void runQueued() = 0;
    virtual void setRunnerPath(const std::wstring& path) = 0;
    // May be called from any thread.
    virtual void queueRun(const RemoteExecutionRequest& request) = 0;
    virtual bool isRunning() const = 0;
    virtual void killAll() = 0;
    virtual void setReferencePublicKeyHash(const std::wstring& hash) = 0;
};

} // namespace solvane::unattended
