#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "common/tasks/ITaskQueue.h"

// Calls an owner on the main thread from a Qt thread. The calls run there as tasks, in their order. The owner
// must call end() before it is destroyed. Copies share the same state.
class OwnerCalls {
public:
    explicit OwnerCalls(std::shared_ptr<common::ITaskQueue> queue) : _queue(std::move(queue)) {}

    // Can be called from any thread.
    template <typename Call>
    void push(Call call) const {
        _queue->push([hasEnded = _hasEnded, call = std::move(call)]() mutable {
            if (!*hasEnded) call();
        });
    }

    // Call this on the main thread. No call runs after it, not even one that is already posted.
    void end() const { *_hasEnded = true; }

private:
    std::shared_ptr<common::ITaskQueue> _queue;
    // Only used on the main thread.
    std::shared_ptr<bool> _hasEnded = std::make_shared<bool>(false);
};
