#pragma once

#include <string>

#include "common/ScopedHandle.h"

namespace common {

// Lets one instance of a program run at a time, by the lock on a file. The instance holds the lock until its
// end.
class FileLock {
public:
    // Holds the lock until the process ends or calls this again. Returns false when another process has it.
    static bool acquire(const std::wstring& path);

    explicit FileLock(std::wstring path) : _path(std::move(path)) {}
    // Returns false when another process has the lock.
    bool lock();
    // Removes the file, if it was locked.
    ~FileLock();
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;

private:
    const std::wstring _path;
    // Closing it unlocks the file.
    ScopedHandle _file;
};

} // namespace common
