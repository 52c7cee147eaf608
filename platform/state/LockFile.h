#pragma once

#include <string_view>

namespace platform {

// A lock between the processes of the machine, with a file in the machine's folder. It is released when the
// object is destroyed or the process dies. Two objects exclude each other, even in the same process.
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
