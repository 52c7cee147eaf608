#pragma once

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <utility>
#include <vector>

// Collects what other threads deliver.
template <typename T>
class Inbox {
public:
    void put(T value) {
        const std::lock_guard lock(_mutex);
        _values.push_back(std::move(value));
        _arrived.notify_all();
    }

    // Waits for this number of values, and returns all values. After the time limit, there may be fewer.
    std::vector<T> waitFor(std::size_t count,
                           std::chrono::milliseconds limit = std::chrono::seconds(30)) const {
        std::unique_lock lock(_mutex);
        _arrived.wait_for(lock, limit, [&] { return _values.size() >= count; });
        return _values;
    }

    template <typename Predicate>
    bool waitForMatch(const Predicate& predicate) const {
        std::unique_lock lock(_mutex);
        return _arrived.wait_for(lock, std::chrono::seconds(30),
                                 [&] { return std::any_of(_values.begin(), _values.end(), predicate); });
    }

    std::vector<T> values() const { return waitFor(0); }

private:
    mutable std::mutex _mutex;
    mutable std::condition_variable _arrived;
    std::vector<T> _values;
};
