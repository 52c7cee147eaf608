#pragma once

#include <functional>
#include <memory>
#include <string>

#include "agent/IApiEndpointCalls.h"
#include "agent/IUpdateController.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"

namespace solvane::unattended {

// Updates the agent: asks the servers each day for a newer version, downloads it, and installs it when no
// session is running. It tries each version 20 times a day at most.
class SelfUpdate {
public:
    // All arguments but the controller must outlive the object.
    SelfUpdate(common::IParams& params, common::ITaskQueue& queue,
               interprocess::IIpcController& ipcController, IApiEndpointCalls& calls,
               std::unique_ptr<IUpdateController> controller, std::function<bool()> isInSession,
               std::function<bool()> isRunningJob);

    void checkRegularly();
    // The servers have sent an update without being asked.
    void offer(const vdkcommands::UpdateYourself& update);
    // Installs an update that was waiting for the end of the session.
    void onSessionEnded();
    // No update starts any more.
    void close() { _isClosed = true; }

private:
    void check();
    void start(const std::string& version, const std::string& url);
    void onDownloaded(bool ok);
    void installWhenIdle();
    void install();
    void tellProcessChecker(interprocess::ipcmessages::UpdateStatusChanged::Status status);
    void reset();

    common::IParams& _params;
    common::ITaskQueue& _queue;
    interprocess::IIpcController& _ipcController;
    IApiEndpointCalls& _calls;
    const std::unique_ptr<IUpdateController> _controller;
    const std::function<bool()> _isInSession;
    const std::function<bool()> _isRunningJob;
    common::Logger _logger{"SelfUpdate"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    bool _isClosed = false;
};

} // namespace solvane::unattended
