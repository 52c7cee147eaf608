#pragma once

#include "windows.h"

namespace common {

// Owns a handle of Windows.
class ScopedHandle {
public:
    ScopedHandle() = default;
    explicit ScopedHandle(HANDLE handle) : _handle(handle) {}
    ~ScopedHandle() { reset(); }
    ScopedHandle(const ScopedHandle&) = delete;
    ScopedHandle& operator=(const ScopedHandle&) = delete;

    bool isValid() const { return _handle && _handle != INVALID_HANDLE_VALUE; }
    HANDLE get() const { return _handle; }
    // For a function that returns a handle. Closes the former handle.
    HANDLE* receive() {
        reset();
        return &_handle;
    }
    void reset(HANDLE handle = nullptr) {
        if (isValid()) CloseHandle(_handle);
        _handle = handle;
    }

private:
    HANDLE _handle = nullptr;
};

} // namespace common
