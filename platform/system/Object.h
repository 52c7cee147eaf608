#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include "windef.h"

// What a HANDLE stands for. Processes, mutexes, tokens, service and registry handles derive from this; the
// table that maps handles to objects makes a stale or foreign handle an error and never a crash.
namespace platform {

// How long an endless wait lasts; a greater number would not fit a clock.
constexpr std::chrono::milliseconds forever = std::chrono::hours(24 * 365 * 100);

class Object {
public:
    virtual ~Object() = default;

    // Waits until the object is signalled. Objects that cannot be waited for answer nothing.
    virtual std::optional<bool> wait(std::chrono::milliseconds) { return std::nullopt; }
    // After a wait: whether a former owner ended without giving it back.
    virtual bool isAbandoned() const { return false; }
};

// Gives the object a new handle, which shares its ownership until it is closed.
HANDLE openHandle(std::shared_ptr<Object> object);

// False when there is no such handle.
bool closeHandle(HANDLE handle);

std::shared_ptr<Object> findObject(HANDLE handle);

// Empty when the handle is unknown or stands for another kind of object.
template <typename T>
std::shared_ptr<T> objectOf(HANDLE handle) {
    return std::dynamic_pointer_cast<T>(findObject(handle));
}

} // namespace platform
