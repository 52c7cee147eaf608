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
        bool isRestricted;
        ACL allowed;
        SID owner;
    };

    NamedObject(std::string path, int file) : _path(std::move(path)), _file(file) {}
    ~NamedObject() override;

    State read() const;
    void write(const State& state) const;

    bool tryOwn() const;
    void disown() const;

protected:
    // Between threads that share a handle: to the host they are one party.
    std::mutex _mutex;

private:
    const std::string _path;
    const int _file;
};

// Held by one thread at a time. The thread that has it takes it again only through the same handle.
class NamedMutex final : public NamedObject {
public:
    static constexpr auto kind = Kind::Mutex;
    using NamedObject::NamedObject;

    std::optional<bool> wait(std::chrono::milliseconds timeout) override;
    DWORD release();

private:
    bool tryTake();

    DWORD _owner = 0;
    int _depth = 0;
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
