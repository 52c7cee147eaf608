#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

#include "common/tasks/ITaskQueue.h"
#include "consent/TechnicianRights.h"

namespace solvane::service {

// Sees to it that the customer is obeyed, whatever state this process is in. What they say against the
// technician is on the disk before anybody is told. A thread looks for it there, has the main thread heed it,
// and ends the process when that one does not turn: the next process begins with it. It sleeps while nobody
// helps: there is nothing to stop.
class Obedience {
public:
    // Queue and rights must outlive the object.
    Obedience(common::ITaskQueue& queue, consent::TechnicianRights& rights);
    ~Obedience() { stop(); }
    Obedience(const Obedience&) = delete;
    Obedience& operator=(const Obedience&) = delete;

    void stop();

private:
    void watch();
    // For the next look. False when there is none.
    bool wait();

    common::ITaskQueue& _queue;
    consent::TechnicianRights& _rights;
    std::mutex _mutex;
    std::condition_variable _change;
    bool _isOver = false, _isSomebodyThere = false;
    const consent::TechnicianRights::Subscription _rightsChanges;
    std::thread _thread{&Obedience::watch, this};
};

} // namespace solvane::service
