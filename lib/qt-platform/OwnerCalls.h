#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <utility>

#include "common/ITaskQueue.h"

// The way back from the Qt thread to an owner on the main thread: calls run there as tasks, in their order.
// The owner must forget them before it goes. A copy is the same way.
class OwnerCalls {
public:
    explicit OwnerCalls(std::shared_ptr<common::ITaskQueue> queue) : _queue(std::move(queue)) {}

    // From any thread.
    template <typename Call>
    void push(Call call) const {
        _queue->push([forgotten = _forgotten, before = _forgotten->load(), call = std::move(call)](
                         bool&, std::uint32_t) mutable {
            if (*forgotten == before) call();
        });
    }

    // What is on its way will not run.
    void forget() const { ++*_forgotten; }

private:
    std::shared_ptr<common::ITaskQueue> _queue;
    // How often.
    std::shared_ptr<std::atomic<std::uint32_t>> _forgotten = std::make_shared<std::atomic<std::uint32_t>>(0);
};
