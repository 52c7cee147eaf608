#pragma once

#include <string_view>

namespace platform {

// A lock between the processes of the machine, one file each in the machine's folder. It is free when its
// holder destroys the object or dies. Each object is a party of its own, also within a process.
class LockFile {
public:
    explicit LockFile(std::string_view name);
    ~LockFile();
    LockFile(const LockFile&) = delete;
    LockFile& operator=(const LockFile&) = delete;

    // Both fail only when the machine's folder can't be written.
    bool lock() const;
    bool tryLock() const;

private:
    const int _file;
};

} // namespace platform
