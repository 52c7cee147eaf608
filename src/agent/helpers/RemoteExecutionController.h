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

// Starts a runner only if the signer of this program has signed it too. Jobs run beside each other, and none
// outlives this object.
class RemoteExecutionController final : public IRemoteExecutionController {
public:
    // The loop outlives it.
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

    // The first one's runner is being checked.
    std::deque<Command> _waiting;
    // An older one counts no more.
    int _check = 0;
    std::map<int, HelperProcess> _runs;
    int _lastRun = 0;
    // Goes first: its tasks are about the others.
    service::Worker _worker;
};

} // namespace solvane::unattended
