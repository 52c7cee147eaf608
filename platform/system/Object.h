#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include "windef.h"

// The object behind a HANDLE: the base of processes, mutexes, tokens, services and registry keys. A table
// maps handles to objects, so an invalid handle leads to an error and not to a crash.
namespace platform {

// The time of an endless wait. A larger number would not fit a clock.
constexpr std::chrono::milliseconds forever = std::chrono::hours(24 * 365 * 100);

class Object {
public:
    virtual ~Object() = default;

    // Waits until the object is signalled. Returns nothing for objects that don't support it.
    virtual std::optional<bool> wait(std::chrono::milliseconds) { return std::nullopt; }
    // After a wait: whether the former owner has ended without releasing the object.
    virtual bool isAbandoned() const { return false; }
};

// Returns a new handle, which keeps the object alive until it is closed.
HANDLE openHandle(std::shared_ptr<Object> object);

// Returns false when there is no such handle.
bool closeHandle(HANDLE handle);

std::shared_ptr<Object> findObject(HANDLE handle);

// Returns null when the handle is unknown or belongs to another kind of object.
template <typename T>
std::shared_ptr<T> objectOf(HANDLE handle) {
    return std::dynamic_pointer_cast<T>(findObject(handle));
}

} // namespace platform
