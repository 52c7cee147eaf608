#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "platform/system/Object.h"
#include "securitybaseapi.h"

// Real: a mutex is a small file in the machine's folder, and locks on it say who has it open and who owns it.
// The host releases them when their process dies.
namespace platform {

// Held by one thread at a time, until that ends. The thread that has it takes it again only through the same
// handle.
class NamedMutex final : public Object, public std::enable_shared_from_this<NamedMutex> {
public:
    // What the first party to open a mutex writes for the others.
    struct State {
        ACL allowed;
        SID owner;
        // One that nobody has any more, and which is still marked so, was abandoned.
        bool isHeld = false;
    };

    NamedMutex(std::string path, int file) : _path(std::move(path)), _file(file) {}
    ~NamedMutex() override;

    State read() const;
    void write(const State& state) const;

    std::optional<bool> wait(std::chrono::milliseconds timeout) override;
    bool isAbandoned() const override { return _isAbandoned; }
    DWORD release();
    // At the end of the thread that has it.
    void abandon();

    // What this handle may be used for.
    DWORD access = ~0u;

private:
    bool tryTake();

    const std::string _path;
    const int _file;
    // Between threads that share a handle: to the host they are one party.
    std::mutex _mutex;
    DWORD _owner = 0;
    int _depth = 0;
    bool _isAbandoned = false;
};

} // namespace platform
