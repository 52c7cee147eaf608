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

// Keeps the agent up to date: asks for a newer one each day, fetches it, and starts it when no session
// and no job would suffer. A version that was started 20 times rests until the next daily look.
class SelfUpdate {
public:
    // All outlive the object but for the controller.
    SelfUpdate(common::IParams& params, common::ITaskQueue& queue,
               interprocess::IIpcController& ipcController, IApiEndpointCalls& calls,
               std::unique_ptr<IUpdateController> controller, std::function<bool()> isInSession,
               std::function<bool()> isRunningJob);

    void checkRegularly();
    // The servers offer one by themselves.
    void offer(const vdkcommands::UpdateYourself& update);
    // What has waited for it is installed when there is no other.
    void onSessionEnded();
    // From now on nothing begins.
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
