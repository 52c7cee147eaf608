#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "common/tasks/ITaskQueue.h"

// The way back from a Qt thread to an owner on the main thread: calls run there as tasks, in their order,
// until the owner ends them, as it must before it goes. A copy is the same way.
class OwnerCalls {
public:
    explicit OwnerCalls(std::shared_ptr<common::ITaskQueue> queue) : _queue(std::move(queue)) {}

    // From any thread.
    template <typename Call>
    void push(Call call) const {
        _queue->push([hasEnded = _hasEnded, call = std::move(call)]() mutable {
            if (!*hasEnded) call();
        });
    }

    // On the main thread. Nothing runs from now on, neither what is on its way nor what is still pushed.
    void end() const { *_hasEnded = true; }

private:
    std::shared_ptr<common::ITaskQueue> _queue;
    // Only the main thread looks at it.
    std::shared_ptr<bool> _hasEnded = std::make_shared<bool>(false);
};
