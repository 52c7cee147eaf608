#include "platform/system/NamedObject.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <set>
#include <thread>
#include <utility>

#include "platform/state/LockFile.h"
#include "platform/state/MachineFolder.h"
#include "platform/system/Errors.h"
#include "platform/system/Identity.h"
#include "processthreadsapi.h"
#include "synchapi.h"
#include "text/Text.h"
#include "text/Url.h"
#include "winbase.h"

namespace platform {
namespace {

constexpr std::string_view guardName = "objects";

// What the locks on the bytes of an object's file mean.
enum LockedByte : off_t { Opened, Owned };

// Locks belong to the open file, not to the process, so that two handles of one process are two parties.
bool setLock(int file, short type, LockedByte byte) {
    flock lock{type, SEEK_SET, byte, 1, 0};
    return fcntl(file, F_OFD_SETLK, &lock) == 0;
}

bool isOpenElsewhere(int file) {
    flock lock{F_WRLCK, SEEK_SET, Opened, 1, 0};
    return fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

// "Global\x" is one object for the machine; any other name belongs to a session.
std::string pathOf(std::wstring_view name) {
    constexpr std::wstring_view global = L"Global\\", local = L"Local\\";
    std::string key;
    if (name.substr(0, global.size()) == global) {
        key = "global-" + text::toUtf8(name.substr(global.size()));
    } else {
        if (name.substr(0, local.size()) == local) name.remove_prefix(local.size());
        key = std::to_string(processIdentity().session) + '-' + text::toUtf8(name);
    }
    const auto folder = machineFolder() / "objects";
    std::error_code ignored;
    std::filesystem::create_directory(folder, ignored);
    return folder / common::util::urlEncode(key);
}

// Locks of files have no queue with a time limit, so a waiting thread looks again and again.
template <typename Try>
bool tryUntil(std::chrono::milliseconds timeout, Try attempt) {
    const auto start = std::chrono::steady_clock::now();
    while (!attempt()) {
        if (std::chrono::steady_clock::now() - start >= timeout) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return true;
}

template <typename T>
struct Opening {
    DWORD error;
    // Must be dropped when it may not be used.
    std::shared_ptr<T> object;
};

// Without an initial state the object must exist.
template <typename T>
Opening<T> openObject(std::wstring_view name, DWORD access, const NamedObject::State* initial) {
    // Objects come and go one at a time.
    const LockFile guard(guardName);
    if (!guard.lock()) return {ERROR_ACCESS_DENIED, nullptr};

    const auto path = pathOf(name);
    const int file = open(path.c_str(), O_RDWR | O_CLOEXEC | (initial ? O_CREAT : 0), S_IRUSR | S_IWUSR);
    if (file < 0) return {errorFromErrno(errno), nullptr};
    auto object = std::make_shared<T>(path, file);
    const bool exists = isOpenElsewhere(file);
    if (exists) {
        const auto state = object->read();
        if (state.kind != T::kind) return {ERROR_INVALID_HANDLE, object};
        const auto allowed = accessBy(state.allowed, state.owner);
        object->access = access == MAXIMUM_ALLOWED ? allowed : access;
        if (allowed == 0 || (object->access & ~allowed) != 0) return {ERROR_ACCESS_DENIED, object};
    } else {
        // Without an initial state it is what a killed process has left behind.
        if (!initial) return {ERROR_FILE_NOT_FOUND, object};
        object->write(*initial);
    }
    setLock(file, F_RDLCK, Opened);
    return {exists ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS, object};
}

ACL defaultAccess() {
    ACL list{};
    for (const auto who : {WinCreatorOwnerRightsSid, WinLocalSystemSid}) {
        SID sid{};
        DWORD size = sizeof(sid);
        CreateWellKnownSid(who, nullptr, &sid, &size);
        AddAccessAllowedAce(&list, ACL_REVISION, MUTEX_ALL_ACCESS | SEMAPHORE_ALL_ACCESS, &sid);
    }
    return list;
}

NamedObject::State initialState(NamedObject::Kind kind, const SECURITY_ATTRIBUTES* attributes, LONG count = 0,
                                LONG maximum = 0) {
    const auto* descriptor = attributes ? attributes->lpSecurityDescriptor : nullptr;
    return {kind, count, maximum, descriptor ? descriptor->Dacl : defaultAccess(),
            ownerFor(threadIdentity())};
}

// Like every creating call: a handle also when the object existed, which only the last error tells.
template <typename T>
HANDLE handleOf(Opening<T> opening) {
    SetLastError(opening.error);
    const bool isUsable = opening.error == ERROR_SUCCESS || opening.error == ERROR_ALREADY_EXISTS;
    return isUsable ? openHandle(std::move(opening.object)) : nullptr;
}

// Of this thread.
struct HeldMutexes : std::set<std::weak_ptr<NamedMutex>, std::owner_less<>> {
    ~HeldMutexes() {
        for (const auto& held : *this) {
            if (const auto mutex = held.lock()) mutex->abandon();
        }
    }
};
thread_local HeldMutexes heldMutexes;

} // namespace

NamedObject::~NamedObject() {
    const LockFile guard(guardName);
    if (guard.lock() && !isOpenElsewhere(_file)) unlink(_path.c_str());
    close(_file);
}

NamedObject::State NamedObject::read() const {
    State state{};
    [[maybe_unused]] const auto size = pread(_file, &state, sizeof(state), 0);
    return state;
}

void NamedObject::write(const State& state) const {
    [[maybe_unused]] const auto size = pwrite(_file, &state, sizeof(state), 0);
}

bool NamedObject::tryOwn() const {
    return setLock(_file, F_WRLCK, Owned);
}
void NamedObject::disown() const {
    setLock(_file, F_UNLCK, Owned);
}

std::optional<bool> NamedMutex::wait(std::chrono::milliseconds timeout) {
    if (!(access & SYNCHRONIZE)) return std::nullopt;
    return tryUntil(timeout, [this] { return tryTake(); });
}

bool NamedMutex::tryTake() {
    const std::lock_guard lock(_mutex);
    const auto thread = GetCurrentThreadId();
    if (_depth == 0 ? !tryOwn() : _owner != thread) return false;
    _isAbandoned = false;
    if (_depth++ > 0) return true;
    _owner = thread;
    auto state = read();
    _isAbandoned = std::exchange(state.isHeld, true);
    write(state);
    heldMutexes.insert(weak_from_this());
    return true;
}

DWORD NamedMutex::release() {
    const std::lock_guard lock(_mutex);
    if (_depth == 0 || _owner != GetCurrentThreadId()) return ERROR_NOT_OWNER;
    if (--_depth > 0) return ERROR_SUCCESS;
    heldMutexes.erase(weak_from_this());
    auto state = read();
    state.isHeld = false;
    write(state);
    disown();
    return ERROR_SUCCESS;
}

void NamedMutex::abandon() {
    const std::lock_guard lock(_mutex);
    _depth = 0;
    disown();
}

std::optional<bool> NamedSemaphore::wait(std::chrono::milliseconds timeout) {
    return tryUntil(timeout, [this] { return tryTake(); });
}

bool NamedSemaphore::tryTake() {
    const std::lock_guard lock(_mutex);
    if (!tryOwn()) return false;
    auto state = read();
    const bool taken = state.count > 0;
    if (taken) {
        --state.count;
        write(state);
    }
    disown();
    return taken;
}

DWORD NamedSemaphore::release(LONG count, LONG* previous) {
    const std::lock_guard lock(_mutex);
    // Others hold it for the moment of a change only.
    tryUntil(forever, [this] { return tryOwn(); });
    auto state = read();
    const bool fits = count > 0 && count <= state.maximum - state.count;
    if (fits) {
        if (previous) *previous = state.count;
        state.count += count;
        write(state);
    }
    disown();
    return fits ? ERROR_SUCCESS : ERROR_TOO_MANY_POSTS;
}

} // namespace platform

using platform::NamedMutex;
using platform::NamedObject;
using platform::NamedSemaphore;
using platform::succeeded;

HANDLE CreateMutexW(SECURITY_ATTRIBUTES* attributes, BOOL initialOwner, LPCWSTR name) {
    const auto initial = platform::initialState(NamedObject::Kind::Mutex, attributes);
    auto opening = platform::openObject<NamedMutex>(name, MUTEX_ALL_ACCESS, &initial);
    // Who finds it existing must wait for it like everybody.
    if (initialOwner && opening.error == ERROR_SUCCESS) opening.object->wait(std::chrono::milliseconds(0));
    return platform::handleOf(std::move(opening));
}

HANDLE CreateMutexA(SECURITY_ATTRIBUTES* attributes, BOOL initialOwner, LPCSTR name) {
    return CreateMutexW(attributes, initialOwner, text::toWide(name).c_str());
}

HANDLE OpenMutexA(DWORD access, BOOL, LPCSTR name) {
    auto opening = platform::openObject<NamedMutex>(text::toWide(name), access, nullptr);
    if (opening.error == ERROR_ALREADY_EXISTS) opening.error = ERROR_SUCCESS;
    return platform::handleOf(std::move(opening));
}

BOOL GetKernelObjectSecurity(HANDLE handle, DWORD, SECURITY_DESCRIPTOR* descriptor, DWORD, DWORD*) {
    const auto object = platform::objectOf<NamedObject>(handle);
    if (!object) return succeeded(ERROR_INVALID_HANDLE);
    if (!(object->access & READ_CONTROL)) return succeeded(ERROR_ACCESS_DENIED);
    const auto state = object->read();
    *descriptor = {state.allowed, state.owner};
    return TRUE;
}

BOOL ReleaseMutex(HANDLE handle) {
    const auto mutex = platform::objectOf<NamedMutex>(handle);
    return succeeded(mutex ? mutex->release() : ERROR_INVALID_HANDLE);
}

HANDLE CreateSemaphoreW(SECURITY_ATTRIBUTES* attributes, LONG initialCount, LONG maximumCount, LPCWSTR name) {
    const auto initial =
        platform::initialState(NamedObject::Kind::Semaphore, attributes, initialCount, maximumCount);
    return platform::handleOf(platform::openObject<NamedSemaphore>(name, SEMAPHORE_ALL_ACCESS, &initial));
}

BOOL ReleaseSemaphore(HANDLE handle, LONG count, LONG* previous) {
    const auto semaphore = platform::objectOf<NamedSemaphore>(handle);
    return succeeded(semaphore ? semaphore->release(count, previous) : ERROR_INVALID_HANDLE);
}
