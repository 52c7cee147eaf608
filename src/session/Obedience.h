#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

#include "common/tasks/ITaskQueue.h"
#include "consent/CustomersWord.h"

namespace solvane::service {

// Sees to it that the customer is obeyed, whatever state this process is in. What they say against the
// technician is on the disk before anybody is told. A thread looks for it there, has the main thread heed it,
// and ends the process when that one does not turn: the next process begins with it. So neither the link to
// the windows has to work for it, nor the process checker.
class Obedience {
public:
    // The queue must outlive the object, and what is heeded whatever is left in the queue.
    Obedience(common::ITaskQueue& queue, std::function<void()> heed);
    ~Obedience();
    Obedience(const Obedience&) = delete;
    Obedience& operator=(const Obedience&) = delete;

private:
    void watch();
    // False when the object ends meanwhile.
    bool wait(std::chrono::milliseconds time);

    common::ITaskQueue& _queue;
    const std::function<void()> _heed;
    const consent::CustomersWord _word;
    std::int64_t _heeded = _word.countRefusals();
    std::mutex _mutex;
    std::condition_variable _end;
    bool _isOver = false;
    std::thread _thread{&Obedience::watch, this};
};

} // namespace solvane::service
