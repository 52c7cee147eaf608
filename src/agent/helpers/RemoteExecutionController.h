#pragma once

#include <deque>
#include <map>
#include <memory>
#include <mutex>

#include "agent/helpers/HelperProcess.h"
#include "agent/helpers/IRemoteExecutionController.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Starts a runner only if it has the agent's signer. Several jobs can run at once. They end with this object.
class RemoteExecutionController final : public IRemoteExecutionController {
public:
    // The loop must outlive the object.
    RemoteExecutionController(std::unique_ptr<common::ITaskQueue> queue, common::IMainLoop& loop,
                              std::string companyId);

    void run(const RemoteExecutionRequest& request) override;
    void runQueued() override;
    void setRunnerPath(const std::wstring& path) override { _runnerPath = path; }
    void queueRun(const RemoteExecutionRequest& request) override;
    bool isRunning() const override { return !_waiting.empty() || !_runs.empty(); }
    void killAll() override;
    void setReferencePublicKeyHash(const std::wstring& hash) override { _referencePublicKeyHash = hash; }

private:
    using Command = std::vector<std::wstring>;

    void checkNext();
    void start(const Command& command);
    void onEnd(int run);
    void onTimeout(int run);
    void finish(bool isSuccess, const std::string& message = {});

    const std::string _companyId;
    common::Logger _logger{"RemoteExecutionController"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    std::wstring _referencePublicKeyHash;
    std::wstring _runnerPath;
    common::IMainLoop& _loop;

    std::mutex _mutex;
    std::deque<RemoteExecutionRequest> _pendingRuns;

    // The runner of the first command is being checked.
    std::deque<Command> _waiting;
    // Results of checks with a lower number are void.
    int _check = 0;
    std::map<int, HelperProcess> _runs;
    int _lastRun = 0;
    // Destroyed first: its tasks use the members above.
    service::Worker _worker;
};

} // namespace solvane::unattended
