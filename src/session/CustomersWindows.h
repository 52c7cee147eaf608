#pragma once

#include <functional>

#include "common/events/EventBus.h"
#include "common/tasks/ITaskQueue.h"
#include "session/LogonScreen.h"
#include "session/SessionParams.h"

namespace solvane::service {

// The windows in which the customer pauses and ends the session. Without them nothing is shown to the
// technician; and where they stay away, whoever ends them again and again has the session end. Nobody misses
// them at the logon screen, nor in a session with a computer that nobody sits at.
//
// Lives on the main thread.
class CustomersWindows {
public:
    struct Owner {
        std::function<void(bool areThere)> onChange;
        std::function<void()> onGone;
    };

    // Parameters and queue must outlive the object.
    CustomersWindows(const ISessionParams& params, common::ITaskQueue& queue, Owner owner);
    ~CustomersWindows() { _sessionChanges.disconnect(); }
    CustomersWindows(const CustomersWindows&) = delete;
    CustomersWindows& operator=(const CustomersWindows&) = delete;

    void setLinked(bool areLinked);
    // Tells the owner when it is another answer than the last one.
    void look();

private:
    const ISessionParams& _params;
    common::ITaskQueue& _queue;
    const Owner _owner;
    LogonScreen _logonScreen;
    common::events::IEventBus::Connection _sessionChanges;
    bool _areLinked = false;
    bool _wereLost = false;
    int _link = 0;
    bool _areThere = true;
    // Only the latest one has its time limit.
    int _absence = 0;
};

} // namespace solvane::service
