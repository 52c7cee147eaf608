#pragma once

#include <cstdint>
#include <memory>

#include "common/events/EventBus.h"
#include "common/tasks/ITaskQueue.h"
#include "screen/input/InputHook.h"
#include "session/LogonScreen.h"

namespace solvane::unattended {

// Lives between two sessions, and keeps what the customer has said in the first for the next one, whoever
// begins that. So it is as long as they sit there: until they lock the screen, sign out, or have not touched
// mouse and keyboard for a while. Lives on the main thread.
class LastWord {
public:
    // The queue must outlive the object.
    explicit LastWord(common::ITaskQueue& queue);
    ~LastWord();
    // Before a session: who has stopped a technician in another client has not let them in by this one.
    void heedOthers() const;
    LastWord(const LastWord&) = delete;
    LastWord& operator=(const LastWord&) = delete;

private:
    // Whether somebody is there still.
    bool look();

    // What a technician has done does not count there.
    const CQDMTerminalInputHookHelper _hand{this};
    const std::uint64_t _start;
    service::LogonScreen _logonScreen;
    common::events::IEventBus::Connection _sessionChanges;
    // Ends the watch with the object.
    const std::shared_ptr<void> _life = std::make_shared<int>();
};

} // namespace solvane::unattended
