#include "session/SystemInfo.h"

#include <chrono>
#include <utility>

namespace solvane::service {

namespace {

constexpr std::int64_t periodMs = 1000;

} // namespace

SystemInfo::SystemInfo(std::unique_ptr<common::ITaskQueue> taskQueue, ISessionController& session)
    : _taskQueue(std::move(taskQueue)), _session(session) {
    _session.addObserver(this);
}

SystemInfo::~SystemInfo() {
    _session.removeObserver(this);
    _taskQueue->finish([](bool&, std::uint32_t) {}, true);
}

void SystemInfo::onSessionControllerStartSystemInfoPolling() {
    _logger.info("start sending system info");
    _isDescriptionDue = true;
    collect();
    // Whoever asks again gets the description again, and no second set each second.
    if (std::exchange(_isSending, true)) return;
    _taskQueue->push(
        [this](bool& runAgain, std::uint32_t) {
            collect();
            runAgain = _isSending;
        },
        periodMs);
}

void SystemInfo::onSessionControllerStopSystemInfoPolling() {
    stopSending("stop sending system info");
}

void SystemInfo::onSessionControllerStopping(const common::AttendedStopReason&) {
    stopSending("session disconnected, stop sending system info");
}

void SystemInfo::stopSending(const char* why) {
    _logger.info("%s", why);
    _isSending = false;
    // The task runs once more, at once, so that the next start finds none.
    _taskQueue->runNow([this] { return _taskQueue->hasTasks(); }, true);
}

// Leaves a period out while the last set is not ready.
void SystemInfo::collect() {
    if (_worker.valid() && _worker.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    const bool isDescriptionDue = std::exchange(_isDescriptionDue, false);
    _worker = std::async(std::launch::async,
                         [this, isDescriptionDue] { isDescriptionDue ? sendDescription() : sendLoad(); });
}

void SystemInfo::sendDescription() {
    platform::SystemParameters parameters;
    parameters.operatingEnvironment = _information.collectOperatingEnvironment();
    parameters.memoryUsage = _information.collectMemoryUsage();
    parameters.IPAddresses = _information.getIpAddressList();
    parameters.macAddresses = _information.getNetworkAdapters();
    _session.sendSystemInfo(parameters);
}

void SystemInfo::sendLoad() {
    _session.sendProcessorUsage(_processor.currentUsage() * 100);
    _session.sendProcessPerformanceInfos(_processes.sample());
    _session.sendNetworkUsage(_network.sample());
    platform::SystemParameters memory;
    memory.memoryUsage = _information.collectMemoryUsage();
    _session.sendSystemInfo(memory);
}

} // namespace solvane::service
