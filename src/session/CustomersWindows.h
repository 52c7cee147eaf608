#pragma once

#include <functional>

#include "common/events/EventBus.h"
#include "common/tasks/ITaskQueue.h"
#include "consent/TechnicianRights.h"
#include "session/LogonScreen.h"

namespace solvane::service {

// The windows in which the customer pauses and ends the session. Without them the technician may do nothing;
// and where they stay away, whoever ends them again and again has the session end. Nobody misses them at the
// logon screen. A computer that nobody sits at may have none; but once they have been there, somebody may
// sit in front of them, and they are waited for.
//
// They also tell when they show a question. Only they know: until they have spoken, however busy they are,
// there may be one.
//
// Lives on the main thread.
class CustomersWindows {
public:
    // Rights and queue must outlive the object.
    CustomersWindows(consent::TechnicianRights& rights, bool hasCustomer, common::ITaskQueue& queue,
                     std::function<void()> onGone);
    ~CustomersWindows() { _sessionChanges.disconnect(); }
    CustomersWindows(const CustomersWindows&) = delete;
    CustomersWindows& operator=(const CustomersWindows&) = delete;

    void setLinked(bool areLinked);
    // As they say.
    void setQuestions(bool areOpen) { _rights.set(consent::Obstacle::QuestionOpen, areOpen); }

private:
    void look();

    consent::TechnicianRights& _rights;
    const bool _hasCustomer;
    bool _areNeeded;
    common::ITaskQueue& _queue;
    const std::function<void()> _onGone;
    LogonScreen _logonScreen;
    common::events::IEventBus::Connection _sessionChanges;
    bool _areLinked = false;
    // Those before these have crashed.
    bool _areOnProbation = false;
    int _link = 0;
    bool _areMissed = false;
    // Only the latest one has its time limit.
    int _absence = 0;
};

} // namespace solvane::service
