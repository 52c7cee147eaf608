#include "session/SystemInfo.h"

#include <chrono>
#include <utility>

#include "qt-platform/QtCorePlatform.h"
#include "text/Text.h"

namespace solvane::service {

SystemInfo::SystemInfo(std::unique_ptr<common::ITaskQueue> taskQueue, ISessionController& session,
                       const consent::TechnicianRights& rights)
    : _taskQueue(std::move(taskQueue)), _session(session), _rights(rights) {
    _session.addObserver(this);
}

SystemInfo::~SystemInfo() {
    _session.removeObserver(this);
    _taskQueue->finish([] {}, true);
}

void SystemInfo::onSessionControllerStartSystemInfoPolling() {
    _logger.info("start sending system info");
    _isDescriptionDue = true;
    collect();
    // A second request gets the description again, but no second report each second.
    if (std::exchange(_isSending, true)) return;
    _taskQueue->push(
        [this](bool& runAgain, std::uint32_t) {
            collect();
            runAgain = _isSending;
        },
        1000);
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
    // The task has to end now, so that the next start can begin a new one.
    _taskQueue->runNow([this] { return _taskQueue->hasTasks(); }, true);
}

// Sends nothing while the last report is not ready or not sent yet.
void SystemInfo::collect() {
    if (!_rights.may(consent::Right::SeeSystem)) return;
    if (_session.isLinkBehind()) return;
    if (_worker.valid() && _worker.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    const bool isDescriptionDue = std::exchange(_isDescriptionDue, false);
    _worker = std::async(std::launch::async,
                         [this, isDescriptionDue] { isDescriptionDue ? sendDescription() : sendLoad(); });
}

void SystemInfo::sendDescription() {
    auto parameters = _information.collectSystemParameters();
    parameters.user->timeZone = text::toWide(getSystemTimeZoneName());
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
