#include "agent/SelfUpdate.h"

#include <utility>

#include "common/Constants.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"
#include "text/Text.h"

namespace solvane::unattended {

using namespace common::metrics;
using interprocess::ipcmessages::UpdateStatusChanged;
using State = IUpdateController::State;

namespace {

constexpr int mostTries = 20;

constexpr std::int64_t minute = 60'000;
constexpr std::int32_t dayInMinutes = 1440;

} // namespace

SelfUpdate::SelfUpdate(common::IParams& params, common::ITaskQueue& queue,
                       interprocess::IIpcController& ipcController, IApiEndpointCalls& calls,
                       std::unique_ptr<IUpdateController> controller, std::function<bool()> isInSession,
                       std::function<bool()> isRunningJob)
    : _params(params),
      _queue(queue),
      _ipcController(ipcController),
      _calls(calls),
      _controller(std::move(controller)),
      _isInSession(std::move(isInSession)),
      _isRunningJob(std::move(isRunningJob)) {}

void SelfUpdate::checkRegularly() {
    if (_params.getBool(param::Offline, false)) _queue.push([this] { check(); });
    const auto inMinutes = _params.getInt(param::UpdatePeriodInM, dayInMinutes) * minute;
    const auto inMilliseconds = _params.getInt(param::UpdatePeriodInMs, 0);
    _queue.push(
        [this](bool& runAgain, std::uint32_t) {
            _params.setValue(param::UpdateTryCount, "0");
            check();
            runAgain = true;
        },
        inMilliseconds > 0 ? inMilliseconds : inMinutes);
}

void SelfUpdate::check() {
    if (_isClosed) return;
    _calls.requestUnattendedUpdateParams(
        _params.getValue(param::BaseUrl), [this](bool ok, const auto& update) {
            if (!ok) return _logger.error("RequestUnattendedUpdateParams failed.");
            if (update.DownloadUrl.empty()) return;
            _logger.info("RequestUnattendedUpdateParams succeeded.");
            start(update.NewVersion, update.DownloadUrl);
        });
}

void SelfUpdate::offer(const vdkcommands::UpdateYourself& update) {
    if (!_params.getBool(param::NoUpdate, false)) start(update.NewVersion, update.DownloadUrl);
}

void SelfUpdate::start(const std::string& version, const std::string& url) {
    if (_isClosed) return;
    _metrics.report({tags::unattendedUpdateRequested, {{names::version, version}}});
    if (version != _params.getValue(param::LastUpdateVersion)) {
        _params.setValue(param::UpdateTryCount, "0");
    } else if (const auto tries = _params.getInt(param::UpdateTryCount, 0); tries < 0 || tries >= mostTries) {
        return _metrics.report({tags::unattendedUpdateMaxTryCountExceeded,
                                {{names::version, common::clientVersion}, {"newVersion", version}}});
    }
    // Each download begins by removing the one before it.
    const auto state = _controller->getState();
    if (state == State::Downloading || (state != State::Idle && _controller->getVersion() == version))
        return _logger.debug("Update is already in progress for version: %s",
                             _controller->getVersion().c_str());
    if (_isRunningJob())
        return _logger.debug("Update can not start until the remote execution command is not finished.");
    _controller->setState(State::Downloading);
    _controller->setVersion(version);
    _controller->downloadUpdate(url, version, [this](bool ok) { onDownloaded(ok); });
}

void SelfUpdate::onDownloaded(bool ok) {
    if (!ok) _logger.error("downloadAndInstallUpdate failed.");
    if (!_controller->hasDownloadedUpdate()) return reset();
    _controller->setState(State::Downloaded);
    _params.setValue(param::LastUpdateVersion, _controller->getVersion());
    _queue.push([this] { installWhenIdle(); });
}

void SelfUpdate::onSessionEnded() {
    if (_controller->hasDownloadedUpdate()) installWhenIdle();
}

void SelfUpdate::installWhenIdle() {
    if (_isInSession()) return _logger.info("Update will be started after session ends.");
    install();
}

void SelfUpdate::install() {
    if (_isClosed) return;
    if (_controller->getState() == State::Downloading)
        return _logger.info("New version is downloading since this version was downloaded.");
    if (_controller->getState() == State::Installing) return _logger.info("Install has already started.");
    _controller->setState(State::Installing);
    tellProcessChecker(UpdateStatusChanged::Status::Started);
    _controller->installUpdate(text::toWide(_params.getValue(param::ServiceName)), [this](bool ok) {
        if (ok) {
            _params.setValue(param::UpdateTryCount,
                             std::to_string(_params.getInt(param::UpdateTryCount, 0) + 1));
            return _logger.info("unattended update started successfully.");
        }
        tellProcessChecker(UpdateStatusChanged::Status::Failed);
        reset();
        _logger.error("install update failed");
    });
}

void SelfUpdate::tellProcessChecker(UpdateStatusChanged::Status status) {
    _ipcController.sendSync(helper::ApplicationType::ProcessChecker,
                            persistence::json_serialize(UpdateStatusChanged{status}));
}

void SelfUpdate::reset() {
    _controller->setState(State::Idle);
    _controller->setVersion({});
}

} // namespace solvane::unattended
