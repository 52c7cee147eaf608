#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <set>

#include "common/events/EventBus.h"
#include "common/tasks/ITaskQueue.h"
#include "screen/input/InputHook.h"
#include "system/ClientProcess.h"

namespace solvane::unattended {

// Lives between two sessions, and keeps what the customer has said in the first for the next one, whoever
// begins that. So it is until they are known to have gone: they have locked the screen or signed out when no
// technician could have done it, or have not touched mouse and keyboard for a while. Lives on the main
// thread.
class LastWord {
public:
    // The queue must outlive the object. Where the client itself closes the screen at the session's end, that
    // may still be to come.
    LastWord(common::ITaskQueue& queue, bool isScreenPutBack);
    ~LastWord();
    // Before a session: who has stopped a technician in another client has not let them in by this one.
    void heedOthers() const;
    LastWord(const LastWord&) = delete;
    LastWord& operator=(const LastWord&) = delete;

private:
    void look();
    void forget();

    // What a technician has done does not count there.
    const CQDMTerminalInputHookHelper _hand{this};
    const std::uint64_t _start;
    // Not the customer alone may close the screen, or could do so a moment ago.
    bool _isOtherThere;
    // The folders of all that have been there. What the customer says to windows whose other processes have
    // been ended, nobody tells, and these windows soon end, too.
    std::set<std::filesystem::path> _others = helper::findNeighbours();
    common::events::IEventBus::Connection _sessionChanges;
    // Ends the watch with the object.
    const std::shared_ptr<void> _life = std::make_shared<int>();
};

} // namespace solvane::unattended
