#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "platform/system/Object.h"
#include "securitybaseapi.h"

// Real: a mutex is a small file in the machine's folder. Locks on the file tell who has opened it and who
// owns it. The host releases them when a process dies.
namespace platform {

// One thread at a time holds the mutex, at most until the thread ends. It can take the mutex again only
// through the same handle.
class NamedMutex final : public Object, public std::enable_shared_from_this<NamedMutex> {
public:
    // The data that the creator of the mutex writes for the other processes.
    struct State {
        ACL allowed;
        SID owner;
        // If this is set while no process holds the mutex, the last owner has died with it.
        bool isHeld = false;
    };

    NamedMutex(std::string path, int file) : _path(std::move(path)), _file(file) {}
    ~NamedMutex() override;

    State read() const;
    void write(const State& state) const;

    std::optional<bool> wait(std::chrono::milliseconds timeout) override;
    bool isAbandoned() const override { return _isAbandoned; }
    DWORD release();
    // Called when the thread that holds the mutex ends.
    void abandon();

    // The rights of this handle.
    DWORD access = ~0u;

private:
    bool tryTake();

    const std::string _path;
    const int _file;
    // Excludes the threads that share a handle: for the host, they are the same owner.
    std::mutex _mutex;
    DWORD _owner = 0;
    int _depth = 0;
    bool _isAbandoned = false;
};

} // namespace platform
