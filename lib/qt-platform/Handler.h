#pragma once

#include <functional>
#include <memory>
#include <mutex>

// A function that is set on one thread and called on another. Setting a new one waits for a running call, so
// that the owner can then destroy what the old one uses. A running call may set a new one, too.
template <typename... Arguments>
class Handler {
public:
    using Function = std::function<void(Arguments...)>;

    Handler() = default;
    explicit Handler(Function function) { set(std::move(function)); }

    void set(Function function) {
        auto next = function ? std::make_shared<const Function>(std::move(function)) : nullptr;
        const std::lock_guard lock(_mutex);
        _function.swap(next);
    }

    explicit operator bool() const {
        const std::lock_guard lock(_mutex);
        return _function != nullptr;
    }

    void operator()(Arguments... arguments) const {
        const std::lock_guard lock(_mutex);
        if (const auto function = _function) (*function)(std::forward<Arguments>(arguments)...);
    }

private:
    std::shared_ptr<const Function> _function;
    mutable std::recursive_mutex _mutex;
};
