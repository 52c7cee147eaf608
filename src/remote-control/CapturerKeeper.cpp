#include "remote-control/CapturerKeeper.h"

#include <string>
#include <utility>

#include "common/Constants.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"
#include "system/Users.h"

namespace rc {
namespace {

using interprocess::ipcmessages::FatalError;

// A change of the display has several steps. Wait until they are over.
constexpr std::int64_t settlingMs = 1000;
// The time between two attempts while no picture is possible.
constexpr std::int64_t retryMs = 10'000;

} // namespace

CapturerKeeper::CapturerKeeper(Owner& owner, common::IParams& params, common::ITaskQueue& queue,
                               common::ILogger& logger, common::metrics::LocalSocketMetricsCollector& metrics,
                               CapturerMaker::Factory factory)
    : _owner(owner),
      _params(params),
      _queue(queue),
      _logger(logger),
      _metrics(metrics),
      _maker(std::move(factory), queue) {
    _sessionChanges =
        common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
            using Change = common::SessionChangeEvent;
            if (event.change == Change::Unlocked || event.change == Change::SignedIn)
                _queue.push([this] { onUserBack(); });
        });
}

void CapturerKeeper::start() {
    _hadCapturer = false;
    _isReplacing = true;
    make(false);
}

void CapturerKeeper::end() {
    if (!_capturer) return;
    _owner.onCapturerEnds();
    _capturer->setDelegate(nullptr);
    _capturer->stopCapturing();
    CapturerMaker::end(std::move(_capturer));
}

std::optional<MonitorInfo> CapturerKeeper::selectedMonitor() const {
    if (!_capturer) return {};
    const auto list = _capturer->getMonitorList();
    const auto* const monitor = list.find(list.selectedMonitorId);
    return monitor ? std::optional(*monitor) : std::nullopt;
}

bool CapturerKeeper::selectMonitor(std::int32_t id) {
    if (!_capturer || !_capturer->selectMonitor(id)) return false;
    if (const auto monitor = selectedMonitor()) _chosenMonitor = monitor;
    // Store the monitor even while nothing is shown.
    _params.setValue(param::SelectedMonitorId, std::to_string(_capturer->getSelectedMonitorId()));
    return true;
}

void CapturerKeeper::make(bool useFallback) {
    _logger.info("Create screen capture, use fallback screen capture: %d", useFallback);
    end();
    _isOutdated = false;
    _maker.make(useFallback, [this, useFallback](auto capturer, ResultCode result) {
        capturer ? use(std::move(capturer)) : onFailure(useFallback, result);
    });
}

void CapturerKeeper::use(std::unique_ptr<IScreenCapturer> capturer) {
    end();
    _capturer = std::move(capturer);
    _isReplacing = false;
    _failure = ResultCode::Success;
    _capturer->setDelegate(this);
    const auto list = _capturer->getMonitorList();
    const auto* const monitor = _chosenMonitor ? list.findSame(*_chosenMonitor)
                                               : list.find(_params.getInt(param::SelectedMonitorId, -1));
    if (monitor && !_chosenMonitor) _chosenMonitor = *monitor;
    _capturer->selectMonitor((monitor ? *monitor : list.monitors.front()).id);
    _hadCapturer = true;
    _owner.onCapturerReady(*_capturer);
    if (_isOutdated) replaceOnce(false);
}

void CapturerKeeper::onFailure(bool useFallback, ResultCode result) {
    // The monitors have changed during the start. This failure says nothing about the next capturer.
    if (_isOutdated) return replace(false);
    if (std::exchange(_failure, result) != result) report(useFallback, result);
    // Try again later: the computer may be unlocked, or get a monitor.
    if (result == ResultCode::DuplicationAccessDenied || areMonitorsAway()) return replace(useFallback);
    // If the process is not restarted, a monitor that is switched on later makes the pictures possible again.
    _isReplacing = false;
    _queue.push(
        [this, useFallback] {
            if (!_capturer && !_isReplacing.exchange(true)) make(useFallback);
        },
        retryMs);
}

void CapturerKeeper::report(bool useFallback, ResultCode result) const {
    const bool isDenied = result == ResultCode::DuplicationAccessDenied;
    // Without a monitor, a new process could not capture either.
    const auto action = isDenied || result == ResultCode::NoMonitors ? FatalError::RequiredAction::Nothing
                                                                     : FatalError::RequiredAction::Restart;
    _owner.reportCaptureFailure(action, isDenied ? "Create desktop duplication access denied."
                                        : result == ResultCode::UnsupportedColorDepth
                                            ? "Unsupported Color Depth. Supported: 16 bit or 32 bit!"
                                            : "Unable to initialize screen capturer!");
    // Before the first capturer, one report is enough.
    if (!_hadCapturer) return;
    _owner.reportCaptureFailure(
        action, !isDenied     ? "Fatal error while changing display!"
                : useFallback ? "Fatal error while initializing fallback screencapture, access denied"
                              : "Fatal error while changing display, access denied");
}

void CapturerKeeper::onDisplayChanged() {
    _logger.info("display has been changed");
    _isOutdated = true;
    replaceOnce(false);
}

void CapturerKeeper::reinitScreenCapture() {
    _metrics.report({common::metrics::tags::healthyScreenCaptureFallbackInitiated,
                     {{common::metrics::names::version, std::string(common::clientVersion)}}});
    replaceOnce(true);
}

void CapturerKeeper::replaceOnce(bool useFallback) {
    if (!_isReplacing.exchange(true)) return replace(useFallback);
    _logger.info("Screencapturer init is in progress.");
}

void CapturerKeeper::replace(bool useFallback) {
    _queue.push([this] { end(); });
    _queue.push(
        [this, useFallback](bool& runAgain, std::uint32_t) {
            // The user has come back meanwhile.
            if (_capturer) return;
            // Don't try while the user is away: each failure would write a line to the log, all night long.
            runAgain = (_failure == ResultCode::DuplicationAccessDenied &&
                        common::util::isUserAway(common::util::getConsoleLogonState())) ||
                       (_failure != ResultCode::Success && areMonitorsAway());
            if (!runAgain) make(useFallback);
        },
        settlingMs);
}

// Makes a new capturer at once. The old one would need half a second to notice the change, and the display
// another second to settle.
void CapturerKeeper::onUserBack() {
    if (!_capturer && !_isReplacing) return;
    _isReplacing = true;
    make(false);
}

} // namespace rc
