#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "platform/system/Object.h"
#include "securitybaseapi.h"

// Real: an object is a small file in the machine's folder, and locks on it say who has it open and who owns
// it. The host releases them when their process dies.
namespace platform {

class NamedObject : public Object {
public:
    enum class Kind : std::int32_t { Mutex, Semaphore };

    // What the first party to open an object writes for the others.
    struct State {
        Kind kind;
        LONG count;
        LONG maximum;
        ACL allowed;
        SID owner;
        // A mutex that nobody has any more, and which is still marked so, was abandoned.
        bool isHeld = false;
    };

    NamedObject(std::string path, int file) : _path(std::move(path)), _file(file) {}
    ~NamedObject() override;

    State read() const;
    void write(const State& state) const;

    bool tryOwn() const;
    void disown() const;

    // What this handle may be used for.
    DWORD access = ~0u;

protected:
    // Between threads that share a handle: to the host they are one party.
    std::mutex _mutex;

private:
    const std::string _path;
    const int _file;
};

// Held by one thread at a time, until that ends. The thread that has it takes it again only through the same
// handle.
class NamedMutex final : public NamedObject, public std::enable_shared_from_this<NamedMutex> {
public:
    static constexpr auto kind = Kind::Mutex;
    using NamedObject::NamedObject;

    std::optional<bool> wait(std::chrono::milliseconds timeout) override;
    bool isAbandoned() const override { return _isAbandoned; }
    DWORD release();
    // At the end of the thread that has it.
    void abandon();

private:
    bool tryTake();

    DWORD _owner = 0;
    int _depth = 0;
    bool _isAbandoned = false;
};

class NamedSemaphore final : public NamedObject {
public:
    static constexpr auto kind = Kind::Semaphore;
    using NamedObject::NamedObject;

    std::optional<bool> wait(std::chrono::milliseconds timeout) override;
    DWORD release(LONG count, LONG* previous);

private:
    bool tryTake();
};

} // namespace platform
