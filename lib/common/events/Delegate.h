#pragma once

#include <atomic>

#include <boost/assert.hpp>

namespace common {

// Exactly one listener, not owned: set once, and cleared with null before it goes away.
template <typename T>
class Delegate {
public:
    Delegate() = default;
    Delegate(const Delegate&) = delete;
    Delegate& operator=(const Delegate&) = delete;
    virtual ~Delegate() { _delegate = nullptr; }

    virtual bool hasDelegate() const { return _delegate != nullptr; }
    virtual T* delegate() const { return _delegate; }

    // Replacing a delegate by another one is reported as a failed assertion, and then done.
    virtual void setDelegate(T* delegate) {
        if (delegate) BOOST_ASSERT_MSG(!hasDelegate(), "Don't replace delegate");
        _delegate = delegate;
    }

private:
    std::atomic<T*> _delegate = nullptr;
};

} // namespace common
