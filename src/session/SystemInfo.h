#pragma once

#include <future>
#include <memory>

#include "consent/TechnicianRights.h"
#include "session/ISessionController.h"
#include "system/SystemInfoBase.h"

namespace solvane::service {

// Tells the technician about the computer while their console asks for it: first its hardware and system,
// then every second how busy it is.
//
// Lives on the main thread. A worker collects the data.
class SystemInfo final : private common::SystemInfoBase, private ISessionControllerClient {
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

    ISessionController& _session;
    const consent::TechnicianRights& _rights;
    bool _isSending = false;
    bool _isDescriptionDue = false;
    // The last member is destroyed first: the worker uses the others.
    std::future<void> _worker;
};

} // namespace solvane::service
