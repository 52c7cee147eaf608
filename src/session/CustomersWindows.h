#pragma once

#include "common/events/EventBus.h"
#include "common/tasks/ITaskQueue.h"
#include "consent/TechnicianRights.h"
#include "session/LogonScreen.h"

namespace solvane::service {

// The windows in which the customer pauses and ends the session. Where somebody has a desktop, the technician
// may do nothing without them. Nobody misses them at the logon screen.
//
// They also tell when they show a question. Only they know: until they have spoken, however busy they are,
// there may be one.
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
