#pragma once

#include <future>
#include <memory>

#include "common/logging/Logger.h"
#include "common/tasks/ITaskQueue.h"
#include "consent/TechnicianRights.h"
#include "session/ISessionController.h"
#include "system/PerformanceCounters.h"
#include "system/SystemInformation.h"

namespace solvane::service {

// Tells the technician about the computer while their console asks for it: first its hardware and system,
// then every second how busy it is.
//
// Lives on the main thread. A worker collects the data.
class SystemInfo final : private ISessionControllerClient {
public:
    SystemInfo(std::unique_ptr<common::ITaskQueue> taskQueue, ISessionController& session,
               const consent::TechnicianRights& rights);
    ~SystemInfo() override;

private:
    // ISessionControllerClient
    void onSessionControllerStartSystemInfoPolling() override;
    void onSessionControllerStopSystemInfoPolling() override;
    void onSessionControllerStopping(const common::AttendedStopReason& reason) override;

    void stopSending(const char* why);
    void collect();
    // On the worker.
    void sendDescription();
    void sendLoad();

    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    common::Logger _logger{"SystemInfo"};
    SystemInformation _information;
    platform::WindowsProcessorUsage _processor;
    platform::WindowsProcessMetrics _processes;
    platform::WindowsNetworkUsage _network;
    ISessionController& _session;
    const consent::TechnicianRights& _rights;
    bool _isSending = false;
    bool _isDescriptionDue = false;
    // The last member is destroyed first: the worker uses the others.
    std::future<void> _worker;
};

} // namespace solvane::service
