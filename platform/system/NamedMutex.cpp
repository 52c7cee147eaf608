#include "platform/system/NamedMutex.h"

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

// The meaning of the locked bytes in the file of a mutex.
enum LockedByte : off_t { Opened, Owned };

// The locks belong to the open file and not to the process, so two handles in one process exclude each other.
bool setLock(int file, short type, LockedByte byte) {
    flock lock{type, SEEK_SET, byte, 1, 0};
    return fcntl(file, F_OFD_SETLK, &lock) == 0;
}

bool isOpenElsewhere(int file) {
    flock lock{F_WRLCK, SEEK_SET, Opened, 1, 0};
    return fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

// "Global\x" is one mutex for the whole machine. Any other name belongs to a session.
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

struct Opening {
    DWORD error;
    // Release this when the mutex may not be used.
    std::shared_ptr<NamedMutex> mutex;
};

// Without an initial state, only opens an existing mutex.
Opening openMutex(std::wstring_view name, DWORD access, const NamedMutex::State* initial) {
    // Only one mutex is created or deleted at a time.
    const LockFile guard(guardName);
    if (!guard.lock()) return {ERROR_ACCESS_DENIED, nullptr};

    const auto path = pathOf(name);
    const int file = open(path.c_str(), O_RDWR | O_CLOEXEC | (initial ? O_CREAT : 0), S_IRUSR | S_IWUSR);
    if (file < 0) return {errorFromErrno(errno), nullptr};
    auto mutex = std::make_shared<NamedMutex>(path, file);
    const bool exists = isOpenElsewhere(file);
    if (exists) {
        const auto state = mutex->read();
        const auto allowed = accessBy(state.allowed, state.owner);
        mutex->access = access == MAXIMUM_ALLOWED ? allowed : access;
        if (allowed == 0 || (mutex->access & ~allowed) != 0) return {ERROR_ACCESS_DENIED, mutex};
    } else {
        // A killed process has left this file, so the mutex does not exist.
        if (!initial) return {ERROR_FILE_NOT_FOUND, mutex};
        mutex->write(*initial);
    }
    setLock(file, F_RDLCK, Opened);
    return {exists ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS, mutex};
}

ACL defaultAccess() {
    ACL list{};
    for (const auto who : {WinCreatorOwnerRightsSid, WinLocalSystemSid}) {
        SID sid{};
        DWORD size = sizeof(sid);
        CreateWellKnownSid(who, nullptr, &sid, &size);
        AddAccessAllowedAce(&list, ACL_REVISION, MUTEX_ALL_ACCESS, &sid);
    }
    return list;
}

// Returns a handle also for an existing mutex. The last error tells the difference.
HANDLE handleOf(Opening opening) {
    SetLastError(opening.error);
    const bool isUsable = opening.error == ERROR_SUCCESS || opening.error == ERROR_ALREADY_EXISTS;
    return isUsable ? openHandle(std::move(opening.mutex)) : nullptr;
}

// The mutexes that this thread holds.
struct HeldMutexes : std::set<std::weak_ptr<NamedMutex>, std::owner_less<>> {
    ~HeldMutexes() {
        for (const auto& held : *this) {
            if (const auto mutex = held.lock()) mutex->abandon();
        }
    }
};
thread_local HeldMutexes heldMutexes;

} // namespace

NamedMutex::~NamedMutex() {
    const LockFile guard(guardName);
    if (guard.lock() && !isOpenElsewhere(_file)) unlink(_path.c_str());
    close(_file);
}

NamedMutex::State NamedMutex::read() const {
    State state{};
    [[maybe_unused]] const auto size = pread(_file, &state, sizeof(state), 0);
    return state;
}

void NamedMutex::write(const State& state) const {
    [[maybe_unused]] const auto size = pwrite(_file, &state, sizeof(state), 0);
}

std::optional<bool> NamedMutex::wait(std::chrono::milliseconds timeout) {
    if (!(access & SYNCHRONIZE)) return std::nullopt;
    // File locks have no time limit, so try again at intervals.
    const auto start = std::chrono::steady_clock::now();
    while (!tryTake()) {
        if (std::chrono::steady_clock::now() - start >= timeout) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return true;
}

bool NamedMutex::tryTake() {
    const std::lock_guard lock(_mutex);
    const auto thread = GetCurrentThreadId();
    if (_depth == 0 ? !setLock(_file, F_WRLCK, Owned) : _owner != thread) return false;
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
    setLock(_file, F_UNLCK, Owned);
    return ERROR_SUCCESS;
}

void NamedMutex::abandon() {
    const std::lock_guard lock(_mutex);
    _depth = 0;
    setLock(_file, F_UNLCK, Owned);
}

} // namespace platform

using platform::NamedMutex;
using platform::succeeded;

HANDLE CreateMutexW(SECURITY_ATTRIBUTES* attributes, BOOL initialOwner, LPCWSTR name) {
    const auto* descriptor = attributes ? attributes->lpSecurityDescriptor : nullptr;
    const NamedMutex::State initial{descriptor ? descriptor->Dacl : platform::defaultAccess(),
                                    platform::ownerFor(platform::threadIdentity())};
    auto opening = platform::openMutex(name, MUTEX_ALL_ACCESS, &initial);
    // An existing mutex is not taken here: the caller must wait for it.
    if (initialOwner && opening.error == ERROR_SUCCESS) opening.mutex->wait(std::chrono::milliseconds(0));
    return platform::handleOf(std::move(opening));
}

HANDLE CreateMutexA(SECURITY_ATTRIBUTES* attributes, BOOL initialOwner, LPCSTR name) {
    return CreateMutexW(attributes, initialOwner, text::toWide(name).c_str());
}

HANDLE OpenMutexA(DWORD access, BOOL, LPCSTR name) {
    auto opening = platform::openMutex(text::toWide(name), access, nullptr);
    if (opening.error == ERROR_ALREADY_EXISTS) opening.error = ERROR_SUCCESS;
    return platform::handleOf(std::move(opening));
}

BOOL ReleaseMutex(HANDLE handle) {
    const auto mutex = platform::objectOf<NamedMutex>(handle);
    return succeeded(mutex ? mutex->release() : ERROR_INVALID_HANDLE);
}
