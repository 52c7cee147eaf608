#include "platform/system/Object.h"

#include <mutex>
#include <unordered_map>

#include "winbase.h"

namespace platform {
namespace {

struct HandleTable {
    std::mutex mutex;
    std::unordered_map<HANDLE, std::shared_ptr<Object>> objects;
    // Handles are multiples of four, and never used twice in a process.
    ULONG_PTR next = 4;
};

// Never destroyed: static objects close their handles while the process exits.
HandleTable& table() {
    static auto& instance = *new HandleTable;
    return instance;
}

thread_local DWORD lastError = ERROR_SUCCESS;

} // namespace

HANDLE openHandle(std::shared_ptr<Object> object) {
    const std::lock_guard lock(table().mutex);
    const auto handle = reinterpret_cast<HANDLE>(table().next);
    table().next += 4;
    table().objects.emplace(handle, std::move(object));
    return handle;
}

bool closeHandle(HANDLE handle) {
    // Declared before the lock, so that the object is destroyed after the lock is released.
    std::shared_ptr<Object> closed;
    const std::lock_guard lock(table().mutex);
    const auto found = table().objects.find(handle);
    if (found == table().objects.end()) return false;
    closed = std::move(found->second);
    table().objects.erase(found);
    return true;
}

std::shared_ptr<Object> findObject(HANDLE handle) {
    const std::lock_guard lock(table().mutex);
    const auto found = table().objects.find(handle);
    return found == table().objects.end() ? nullptr : found->second;
}

} // namespace platform

DWORD GetLastError() {
    return platform::lastError;
}
void SetLastError(DWORD error) {
    platform::lastError = error;
}

BOOL CloseHandle(HANDLE handle) {
    if (platform::closeHandle(handle)) return TRUE;
    SetLastError(ERROR_INVALID_HANDLE);
    return FALSE;
}
