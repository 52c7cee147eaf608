#pragma once

#include <string>

#include "common/ScopedHandle.h"

namespace common {

// Tells further instances of a program that one runs already: the first one holds a lock on a file, as long
// as it lives. In a folder where only administrators make files, nobody else can hold it or keep it from
// them.
class FileLock {
public:
    // For the rest of the process, or until the next. False when another process holds the lock on this file.
    static bool acquire(const std::wstring& path);

    explicit FileLock(std::wstring path) : _path(std::move(path)) {}
    // False when another process holds it.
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
