#pragma once

#include <atomic>

#include <boost/assert.hpp>

namespace common {

// Keeps one listener. The listener's owner removes it with null before the listener is destroyed.
template <typename T>
class Delegate {
public:
    Delegate() = default;
    Delegate(const Delegate&) = delete;
    Delegate& operator=(const Delegate&) = delete;
    virtual ~Delegate() { _delegate = nullptr; }

    virtual bool hasDelegate() const { return _delegate != nullptr; }
    virtual T* delegate() const { return _delegate; }

    // Replaces another delegate only after a failed assertion.
    virtual void setDelegate(T* delegate) {
        if (delegate) BOOST_ASSERT_MSG(!hasDelegate(), "Don't replace delegate");
        _delegate = delegate;
    }

private:
    std::atomic<T*> _delegate = nullptr;
};

} // namespace common
