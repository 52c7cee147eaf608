#include "agent/helpers/RemoteExecutionController.h"

#include <utility>

#include "common/logging/Masking.h"
#include "common/logging/TelemetryTags.h"
#include "system/SignCertificate.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace solvane::unattended {

namespace tags = common::metrics::tags;

namespace {

constexpr std::int64_t longestRunMs = 9'001'000;
// The index of the job's credential in a command.
constexpr std::size_t tokenPlace = 6;

std::string shown(std::vector<std::wstring> command) {
    command[tokenPlace] = text::toWide(common::maskedValue);
    return text::toUtf8(text::commandLine(command));
}

} // namespace

RemoteExecutionController::RemoteExecutionController(std::unique_ptr<common::ITaskQueue> queue,
                                                     common::IMainLoop& loop, std::string companyId)
    : _companyId(std::move(companyId)), _loop(loop), _worker(std::move(queue)) {}

void RemoteExecutionController::queueRun(const RemoteExecutionRequest& request) {
    const std::lock_guard lock(_mutex);
    _pendingRuns.push_back(request);
}

void RemoteExecutionController::runQueued() {
    std::deque<RemoteExecutionRequest> requests;
    {
        const std::lock_guard lock(_mutex);
        requests.swap(_pendingRuns);
    }
    for (const auto& request : requests) run(request);
}

void RemoteExecutionController::run(const RemoteExecutionRequest& request) {
    _metrics.report({tags::unattendedRemoteExecutionStarting, {}});
    // The runner accepts the token on its command line only.
    _waiting.push_back({_runnerPath, L"--Run:Id", text::toWide(request.runId), L"--Credentials:HostId",
                        text::toWide(request.hostId), L"--Credentials:Token", text::toWide(request.token),
                        L"--Credentials:CompanyId", text::toWide(_companyId),
                        L"--ZeroTrust:ReferencePublicKeyHash", _referencePublicKeyHash});
    if (_waiting.size() == 1) checkNext();
}

// Checks one runner after the other, so that the jobs start in their order.
void RemoteExecutionController::checkNext() {
    _worker.run([runner = std::filesystem::path(
                     text::toUtf8(_waiting.front().front()))] { return common::util::hasOwnSigner(runner); },
                [this, check = ++_check](bool isOurs) {
                    if (check != _check) return;
                    const auto command = std::move(_waiting.front());
                    _waiting.pop_front();
                    if (!_waiting.empty()) checkNext();
                    isOurs ? start(command) : finish(false, "Certificate mismatch");
                });
}

void RemoteExecutionController::start(const Command& command) {
    const auto& path = command.front();
    std::error_code error;
    std::filesystem::permissions(text::toUtf8(path), std::filesystem::perms::owner_all, error);
    if (error) _logger.warning("Permission could not be set to path: %s", text::toUtf8(path).c_str());

    const int run = ++_lastRun;
    const auto end = [this, run] { _worker.queue().push([this, run] { onEnd(run); }); };
    auto& process = _runs.try_emplace(run, _loop, end).first->second;
    if (const auto failure = process.start(command); !failure.empty()) {
        _logger.error("Could not start Runner with command: %s, error: %s", shown(command).c_str(),
                      failure.c_str());
        _runs.erase(run);
        return finish(false);
    }
    _worker.queue().push([this, run] { onTimeout(run); }, longestRunMs);
}

void RemoteExecutionController::onEnd(int run) {
    const auto found = _runs.find(run);
    if (found == _runs.end()) return;
    const bool isSuccess = found->second.exitCode() == 0;
    _runs.erase(found);
    finish(isSuccess);
}

void RemoteExecutionController::onTimeout(int run) {
    const auto found = _runs.find(run);
    if (found == _runs.end()) return;
    if (!found->second.terminate(1)) _logger.warning("Remote execution process could not be killed");
    _runs.erase(found);
    finish(false);
}

void RemoteExecutionController::finish(bool isSuccess, const std::string& message) {
    common::metrics::Metric metric(isSuccess ? tags::unattendedRemoteExecutionFinishedSuccessful
                                             : tags::unattendedRemoteExecutionFinishedFailed,
                                   {});
    if (!message.empty()) metric.values["message"] = message;
    _metrics.report(metric);
}

void RemoteExecutionController::killAll() {
    _logger.info("Killing all running remote execution processes.");
    for (auto& [run, process] : _runs) {
        if (process.terminate(1)) {
            _logger.debug("Remote execution process was found and killed.");
        } else {
            _logger.error("Remote execution process was found, but could not be killed, error: %u.",
                          GetLastError());
        }
    }
    ++_check;
    for (auto given = std::exchange(_waiting, {}).size(); given > 0; --given) finish(false);
}

} // namespace solvane::unattended
