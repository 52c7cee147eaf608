#include "remote-control/ChannelWatch.h"

#include <utility>

#include "common/Constants.h"
#include "common/logging/TelemetryTags.h"

namespace rc {
namespace {

using interprocess::ipcmessages::FatalError;
namespace names = common::metrics::names;
namespace tags = common::metrics::tags;

constexpr std::int64_t pingIntervalMs = 500;
constexpr std::int64_t checkIntervalMs = 5000;
// The number of pings in a minute.
constexpr std::uint32_t pingsToFailure = 120;
constexpr std::uint32_t silentChecksToFailure = 3;

} // namespace

ChannelWatch::ChannelWatch(Owner& owner, common::ITaskQueue& queue, common::ILogger& logger,
                           common::metrics::LocalSocketMetricsCollector& metrics)
    : _owner(owner), _queue(queue), _logger(logger), _metrics(metrics) {}

void ChannelWatch::setConnected(bool isConnected) {
    _isConnected = isConnected;
    if (isConnected) return start();
    stop();
}

void ChannelWatch::start() {
    _logger.debug("Starting DataChannel Ping");
    if (!_isConnected) {
        _logger.warning("Datachannel is not connected, dont send any pings.");
        return;
    }
    if (std::exchange(_isRunning, true)) {
        _logger.debug("Datachannel reliable test is already running.");
        return;
    }
    const auto round = ++_round;
    _queue.push([this, round] {
        if (round == _round) greet();
    });
    _queue.push(
        [this, round](bool& runAgain, std::uint32_t) { runAgain = round == _round && waitForTraffic(); },
        pingIntervalMs);
}

void ChannelWatch::stop() {
    _isRunning = false;
    _hasTraffic = false;
    ++_round;
}

void ChannelWatch::greet() {
    _owner.sendPing();
    ++_pings;
    _metrics.report({tags::healthDataChannelPing,
                     {{names::version, std::string(common::clientVersion)}, {"pingCount", _pings}}});
}

bool ChannelWatch::waitForTraffic() {
    if (std::exchange(_hasTraffic, false)) {
        _logger.debug("Datachannel is reliable after %u number of pings", _pings);
        _pings = 0;
        _owner.sendMonitorList();
        startReliabilityTest();
        return false;
    }
    _owner.sendPing();
    _logger.debug("DataChannelTestPing sent. Ping count: %u", ++_pings);
    if (_pings >= pingsToFailure && !std::exchange(_isFailureReported, true)) {
        reportUnreliable(false);
        _owner.reportChannelFailure(FatalError::Type::DataChannelInitFailed,
                                    "Datachannel cannot be initialized!");
    }
    return true;
}

void ChannelWatch::startReliabilityTest() {
    _logger.debug("Starting DataChannel Reliability Test");
    _queue.push([this, round = _round](bool& runAgain,
                                       std::uint32_t) { runAgain = round == _round && checkTraffic(); },
                checkIntervalMs);
}

bool ChannelWatch::checkTraffic() {
    if (std::exchange(_hasTraffic, false)) {
        _logger.trace("Data Channel is still reliable. Ping count: %u", _pings);
        _pings = 0;
        return true;
    }
    _owner.sendPing();
    _logger.trace("No datachannel traffic, sending ping to test connection. Ping Count: %u", _pings);
    if (++_pings == silentChecksToFailure) {
        reportUnreliable(true);
        _owner.reportChannelFailure(FatalError::Type::DataChannelConnectionLost,
                                    "Datachannel connection became unreliable!");
    }
    return true;
}

void ChannelWatch::reportUnreliable(bool isError) const {
    const common::metrics::Metric metric(tags::healthDataChannelUnreliable, {{"pingCount", _pings}});
    isError ? _metrics.reportError(metric) : _metrics.report(metric);
}

} // namespace rc
