#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <set>

#include "common/tasks/ITaskQueue.h"
#include "consent/Answers.h"
#include "consent/CustomersWord.h"
#include "system/ClientProcess.h"
#include "system/SessionStore.h"

namespace solvane::unattended {

// Lives between two sessions, and keeps what the customer has said in the first for the next one, whoever
// begins that. So it is until they have gone: nobody has touched mouse or keys for ten minutes, here or from
// another computer, nor been helped by another client. A closed screen says nothing, since others can close
// it, too. Lives on the main thread.
class LastWord {
public:
    // The queue must outlive the object. `lastTouch` says when they were last there, in ticks.
    LastWord(common::ITaskQueue& queue, const common::IParams& params,
             std::function<std::uint64_t()> lastTouch);
    // Before a session, unless they have gone: who has stopped a technician in another client has not let
    // them in by this one.
    void heedOthers();
    LastWord(const LastWord&) = delete;
    LastWord& operator=(const LastWord&) = delete;

private:
    void look();
    bool hasGone() const;
    void forget();

    const std::function<std::uint64_t()> _lastTouch;
    // The next session's.
    common::SessionStore _consent;
    consent::Answers _answers{_consent.content(), false};
    // Of who sits there.
    consent::CustomersWord _word;
    // The folders of all that have been there. What the customer says to windows whose other processes have
    // been ended, nobody tells, and these windows soon end, too.
    std::set<std::filesystem::path> _others;
    // When another client was last at work for somebody here, in ticks.
    std::uint64_t _lastHelped = 0;
    // Ends the watch with the object.
    const std::shared_ptr<void> _life = std::make_shared<int>();
};

} // namespace solvane::unattended
