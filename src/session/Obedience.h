#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <filesystem>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

#include "common/tasks/ITaskQueue.h"
#include "consent/TechnicianRights.h"

namespace solvane::service {

// Sees to it that the customer is obeyed, whatever state this process is in. What they say against the
// technician is on the disk before anybody is told. A thread looks for it there, has the main thread heed it,
// and ends the process when that one does not turn: the next process begins with it. So neither the link to
// the windows has to work for it, nor the process checker. Without a no, it gives the main thread a minute.
//
// It also passes the word on. Whom the customer stops here stops wherever they help at that moment: it may be
// the same technician. And whom they have kept out is not to come back by one of this computer's agents.
class Obedience {
public:
    // Queue and rights must outlive the object.
    Obedience(common::ITaskQueue& queue, consent::TechnicianRights& rights);
    ~Obedience() { stop(); }
    Obedience(const Obedience&) = delete;
    Obedience& operator=(const Obedience&) = delete;

    void stop();
    // Said to agents of which nobody was left to tell them.
    static consent::Noes noesOfWhoHasLeft();

private:
    using Time = consent::CustomersWord::Time;
    using Times = std::array<std::optional<Time>, consent::refusals.size()>;

    static Times noesIn(const consent::CustomersWord& word);
    void watch();
    void onChange();
    void wake(bool& reason);
    // For the next look. False when there is none.
    bool wait();
    void tellOthers();
    // False when one of them can't hear it yet.
    static bool tellAgents(Time said, const std::vector<std::filesystem::path>& agents);
    static void pass(consent::No no, Time said, const consent::Noes& noes);

    common::ITaskQueue& _queue;
    consent::TechnicianRights& _rights;
    consent::CustomersWord _word = _rights.word();
    Times _heeded = noesIn(_word);
    // When it was said, and to which agents that was passed on.
    std::pair<Time, std::vector<std::filesystem::path>> _told;

    std::mutex _mutex;
    std::condition_variable _reasons;
    bool _isOver = false;
    bool _hasChanged = false;
    // Of who sits there by now.
    consent::CustomersWord _latest = _word;
    // Who closes a client that nobody has come to stops nobody.
    std::atomic<bool> _hasTechnician{!_rights.technician().empty()};
    std::thread _thread{&Obedience::watch, this};
    // The agents hear of it before a technician who may go on can end every process that knows of a no. Their
    // folders may take their time, and only the thread waits for them.
    consent::TechnicianRights::Subscription _changes{_rights.onChange([this] { onChange(); })};
};

} // namespace solvane::service
