#pragma once

#include "common/events/EventBus.h"
#include "common/tasks/ITaskQueue.h"
#include "consent/TechnicianRights.h"
#include "session/LogonScreen.h"

namespace solvane::service {

// The windows in which the customer pauses and ends the session. Where a user has a desktop, the technician
// may do nothing without them. They also tell whether they show a question: until then, there may be one.
//
// Lives on the main thread.
class CustomersWindows {
public:
    // Rights and queue must outlive the object.
    CustomersWindows(consent::TechnicianRights& rights, common::ITaskQueue& queue);
    ~CustomersWindows() { _sessionChanges.disconnect(); }
    CustomersWindows(const CustomersWindows&) = delete;
    CustomersWindows& operator=(const CustomersWindows&) = delete;

    void onLinkChanged();
    void onQuestions(bool areOpen);

private:
    void look();

    consent::TechnicianRights& _rights;
    common::ITaskQueue& _queue;
    LogonScreen _logonScreen;
    common::events::IEventBus::Connection _sessionChanges;
    bool _areThere = false, _isWaiting = false;
};

} // namespace solvane::service
