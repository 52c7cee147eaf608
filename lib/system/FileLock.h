#pragma once

#include <string>

#include "common/ScopedHandle.h"

namespace common {

// Tells further instances of a program that one runs already: the first one holds a lock on a file, as long
// as it lives. A process has at most one such lock.
class FileLock {
public:
    // False when another process holds the lock on this file. The lock that this process had before is gone
    // either way.
    static bool acquire(const std::wstring& path);

    // Removes the file.
    virtual ~FileLock();
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;

private:
    explicit FileLock(std::wstring path) : _path(std::move(path)) {}

    bool lock();

    const std::wstring _path;
    // Closing it unlocks the file.
    ScopedHandle _file;
};

} // namespace common
