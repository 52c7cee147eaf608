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
// The technician's input rests while they show any question, also one that they ask by themselves, or that a
// process before this one has asked. Only they know: until they have spoken, however busy they are, there may
// be one.
//
// Lives on the main thread.
class CustomersWindows {
public:
    struct Owner {
        std::function<void(bool areThere)> onChange;
        std::function<void()> onGone;
        // May come again with what is known.
        std::function<void(bool areOpen)> onQuestions;
    };

    // Parameters and queue must outlive the object.
    CustomersWindows(const ISessionParams& params, common::ITaskQueue& queue, Owner owner);
    ~CustomersWindows() { _sessionChanges.disconnect(); }
    CustomersWindows(const CustomersWindows&) = delete;
    CustomersWindows& operator=(const CustomersWindows&) = delete;

    void setLinked(bool areLinked);
    // As they say.
    void setQuestions(bool areOpen);
    // Tells the owner what has changed.
    void look();

private:
    const ISessionParams& _params;
    common::ITaskQueue& _queue;
    const Owner _owner;
    LogonScreen _logonScreen;
    common::events::IEventBus::Connection _sessionChanges;
    bool _areLinked = false;
    bool _wereLost = false;
    bool _mayAsk = true;
    int _link = 0;
    bool _areThere = true;
    // Only the latest one has its time limit.
    int _absence = 0;
};

} // namespace solvane::service
