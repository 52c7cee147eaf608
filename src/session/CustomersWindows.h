#pragma once

#include "common/events/EventBus.h"
#include "common/tasks/ITaskQueue.h"
#include "consent/TechnicianRights.h"
#include "session/LogonScreen.h"

namespace solvane::service {

// Tells the gate whether the customer has windows in which to pause and end the session, and whether a
// question is open there. A user with a desktop but without these windows could stop nothing, so the
// technician may do nothing either.
//
// Lives on the main thread.
class CustomersWindows {
public:
    // Rights and queue must outlive the object.
    CustomersWindows(consent::TechnicianRights& rights, common::ITaskQueue& queue);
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
