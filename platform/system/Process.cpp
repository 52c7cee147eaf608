/*
 * Answers the Windows calls about processes by turning an id or a handle into a Process object and
 * asking its virtual methods. Ids below firstShellProcess lead to HostProcess, which holds a pidfd
 * and the key from /proc; the others lead to entries of the shell's process table. If neither
 * gives a process, OpenProcess may still hand out a ForeignProcess for queries. HostProcess learns
 * from its descriptor that the process has ended, and takes the exit code from ExitCodes, where
 * terminate announces it before the kill.
 */
#include "platform/system/Process.h"

#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>

// This header of the C library does not support C++.
extern "C" {
#include <sys/pidfd.h>
}

#include "platform/state/Database.h"
#include "platform/state/Sessions.h"
#include "platform/system/Errors.h"
#include "platform/system/ProcessDescriptor.h"
#include "platform/system/ProcessTable.h"
#include "processthreadsapi.h"
#include "psapi.h"
#include "text/Text.h"
#include "winbase.h"

namespace platform {
namespace {

// A program of Windows, such as winlogon.exe. It has an owner and a session, and can't be ended.
class SystemProgram final : public Process {
public:
    explicit SystemProgram(ShellProcess entry) : _entry(std::move(entry)) {}

    DWORD id() const override { return _entry.id; }
    // The third value is true when the program's user is the system account itself.
    Identity identity() const override {
        return {_entry.user.sid, _entry.session, _entry.user.sid == systemAccount().sid};
    }
    std::filesystem::path executable() const override { return text::toUtf8(_entry.name); }
    DWORD terminate(DWORD) override { return ERROR_ACCESS_DENIED; }

private:
    const ShellProcess _entry;
};

// A process of the host that does not belong to this machine. It can only be queried.
class ForeignProcess final : public Process {
public:
    explicit ForeignProcess(DWORD id) : _id(id) {}
    DWORD id() const override { return _id; }
    Identity identity() const override { return processIdentity(); }
    std::filesystem::path executable() const override { return {}; }
    DWORD terminate(DWORD) override { return ERROR_ACCESS_DENIED; }

private:
    const DWORD _id;
};

// The owner of the folder in /proc decides: root may look at any process, another user at those
// whose folder has the same owner as this process. Sets the process only on success, so a caller
// can go on with its own null pointer after an error.
DWORD lookAtHostProcess(DWORD id, std::shared_ptr<Process>& process) {
    struct stat folder {};
    if (stat(("/proc/" + std::to_string(id)).c_str(), &folder) != 0) return ERROR_INVALID_PARAMETER;
    if (geteuid() != 0 && geteuid() != folder.st_uid) return ERROR_ACCESS_DENIED;
    process = std::make_shared<ForeignProcess>(id);
    return ERROR_SUCCESS;
}

// The two kinds of ids share one number range, split at firstShellProcess. So an id is looked up
// in one place, and a host process can't be mistaken for a program of the shell.
std::shared_ptr<Process> openProcess(DWORD id) {
    if (id < firstShellProcess) return HostProcess::open(id);
    auto entry = findShellProcess(id);
    return entry ? std::make_shared<SystemProgram>(std::move(*entry)) : nullptr;
}

} // namespace

std::shared_ptr<HostProcess> HostProcess::open(DWORD id) {
    // 0 and -1 would mean groups of processes, and 1 is the host's first process.
    if (id <= 1 || id >= firstShellProcess) return nullptr;
    // Open the descriptor before reading /proc. It stays with one process, so if that one still
    // runs after the reading, the id can't have changed its owner in between.
    const int descriptor = pidfd_open(static_cast<pid_t>(id), 0);
    const ExitCodes codes;
    if (descriptor >= 0) {
        const auto status = readProcessStatus(id);
        const auto running = findProcess(id);
        // A process that is just ending has already lost the variable with its machine.
        const auto noted = codes.findLast(id);
        // The start times must match, since the last noted process with this id may be an earlier
        // one. For example, a note with start time 500 says nothing about a process that started
        // at 900.
        const bool isEnding = status && !running && noted && noted->startTime == status->key.startTime;
        if (status && (running || isEnding)) {
            auto known = running.value_or(RunningProcess{id, {}, {}});
            auto process = std::make_shared<HostProcess>(status->key, descriptor, std::move(known.identity),
                                                         std::move(known.executable));
            // Without this check, the id could meanwhile belong to another process, and the data would be
            // that one's.
            if (isEnding || !process->hasEnded()) return process;
        } else {
            // No object has taken the descriptor here. In the other branch, the destructor of
            // HostProcess closes it.
            close(descriptor);
        }
    }
    // Ask again, since the process may have ended meanwhile.
    const auto last = codes.findLast(id);
    // A noted process without a stored exit code is not enough, because nothing could be said
    // about its end.
    if (!last || !codes.find(*last)) return nullptr;
    // The descriptor -1 marks the process as ended: wait and hasEnded then answer without asking
    // the host. Its identity and executable are no longer known and stay empty.
    return std::make_shared<HostProcess>(*last, -1, Identity(), std::filesystem::path());
}

std::shared_ptr<HostProcess> HostProcess::ofChild(DWORD id, Identity identity,
                                                  std::filesystem::path executable) {
    // The caller supplies the identity and the executable, so this needs no search in the process
    // table, which leaves out ended processes. If the status can't be read, the start time is 0.
    const auto status = readProcessStatus(id);
    return std::make_shared<HostProcess>(status ? status->key : ProcessKey{id, 0},
                                         pidfd_open(static_cast<pid_t>(id), 0), std::move(identity),
                                         std::move(executable));
}

HostProcess::HostProcess(ProcessKey key, int descriptor, Identity identity, std::filesystem::path executable)
    : _key(key),
      _descriptor(descriptor),
      _identity(std::move(identity)),
      _executable(std::move(executable)) {}

HostProcess::~HostProcess() {
    if (_descriptor >= 0) close(_descriptor);
}

// Returns true when the process has ended, and false when the time is over or poll fails. The
// deadline is fixed once, so interruptions by signals don't prolong the wait.
std::optional<bool> HostProcess::wait(std::chrono::milliseconds timeout) {
    using Clock = std::chrono::steady_clock;
    if (_descriptor < 0) return true;
    const auto deadline = Clock::now() + timeout;
    while (true) {
        // Round up, since 0.4 ms would otherwise become 0, and the loop would spin without pause
        // until the deadline.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now());
        pollfd ended{_descriptor, POLLIN, 0};
        // One poll waits at most 2^30 ms, about 12 days, to fit into an int. For a longer timeout,
        // poll returns 0 before the deadline and the loop goes on. A deadline that has passed
        // gives 0, which still checks the process once.
        const int result =
            poll(&ended, 1, static_cast<int>(std::clamp<std::int64_t>(left.count(), 0, 1 << 30)));
        if (result > 0) return true;
        if (result < 0 && errno != EINTR) return false;
        if (result == 0 && Clock::now() >= deadline) return false;
    }
}

// A poll with timeout 0 only looks and doesn't block. If poll itself fails, the process counts as
// running.
bool HostProcess::hasEnded() const {
    pollfd ended{_descriptor, POLLIN, 0};
    return _descriptor < 0 || poll(&ended, 1, 0) > 0;
}

// The stored code is not looked up before the end, because terminate announces a code while the
// process still runs.
std::optional<DWORD> HostProcess::exitCode() const {
    return hasEnded() ? _exitCodes.find(_key) : std::nullopt;
}

DWORD HostProcess::terminate(DWORD exitCode) {
    if (hasEnded()) return ERROR_ACCESS_DENIED;
    // SIGKILL can't carry an exit code, so the code must be known before the signal. Otherwise
    // another process could see the end and find no code for it.
    _exitCodes.announce(_key, exitCode);
    // The signal goes through the descriptor and not the id, so it can't hit a later process that
    // has received the same id.
    return pidfd_send_signal(_descriptor, SIGKILL, nullptr, 0) == 0 ? ERROR_SUCCESS : errorFromErrno(errno);
}

// The value of GetCurrentProcess() is a constant and not an opened handle, so it gets a new object
// at each call.
std::shared_ptr<Process> processOf(HANDLE handle) {
    return handle == GetCurrentProcess() ? HostProcess::open(GetCurrentProcessId())
                                         : objectOf<Process>(handle);
}

} // namespace platform

using platform::succeeded;
using platform::database::errorCodeOf;

HANDLE OpenProcess(DWORD access, BOOL, DWORD processId) {
    HANDLE handle = nullptr;
    succeeded(errorCodeOf([&]() -> DWORD {
        auto process = platform::openProcess(processId);
        // The access must be exactly these two rights. With any further right, such as
        // PROCESS_TERMINATE, a process outside the machine is reported as not existing.
        if (!process && access == (PROCESS_QUERY_INFORMATION | PROCESS_VM_READ)) {
            if (const auto error = platform::lookAtHostProcess(processId, process); error != ERROR_SUCCESS) {
                return error;
            }
        }
        // An ended process can still be opened to read its exit code, but not to end it. A
        // SystemProgram never counts as ended, so it can be opened with PROCESS_TERMINATE, and the
        // refusal follows in terminate.
        if (!process || ((access & PROCESS_TERMINATE) && process->hasEnded())) return ERROR_INVALID_PARAMETER;
        handle = platform::openHandle(std::move(process));
        return ERROR_SUCCESS;
    }));
    return handle;
}

BOOL TerminateProcess(HANDLE handle, UINT exitCode) {
    const auto process = platform::processOf(handle);
    return succeeded(process ? process->terminate(exitCode) : ERROR_INVALID_HANDLE);
}

BOOL GetExitCodeProcess(HANDLE handle, DWORD* exitCode) {
    const auto process = platform::processOf(handle);
    if (!process) return succeeded(ERROR_INVALID_HANDLE);
    // Programs of the shell and foreign processes keep the default hasEnded, so they are reported
    // as STILL_ACTIVE.
    if (!process->hasEnded()) {
        *exitCode = STILL_ACTIVE;
        return TRUE;
    }
    const auto code = process->exitCode();
    // The process has ended, but its code was not stored. An error is better than an invented
    // code.
    if (!code) return succeeded(ERROR_NOT_FOUND);
    *exitCode = *code;
    return TRUE;
}

DWORD GetProcessId(HANDLE handle) {
    const auto process = platform::processOf(handle);
    if (process) return process->id();
    SetLastError(ERROR_INVALID_HANDLE);
    return 0;
}

BOOL ProcessIdToSessionId(DWORD processId, DWORD* sessionId) {
    return succeeded(errorCodeOf([&]() -> DWORD {
        const auto process = platform::openProcess(processId);
        if (!process || process->hasEnded()) return ERROR_INVALID_PARAMETER;
        *sessionId = process->identity().session;
        return ERROR_SUCCESS;
    }));
}

BOOL IsWow64Process(HANDLE, BOOL* isWow64) {
    *isWow64 = FALSE;
    return TRUE;
}

HANDLE GetCurrentProcess() {
    // Windows uses the same value, -1, for this pseudo handle. processOf must recognize it before
    // it looks for an object.
    return INVALID_HANDLE_VALUE;
}

DWORD GetModuleFileNameExW(HANDLE handle, HMODULE module, LPWSTR path, DWORD size) {
    const auto process = platform::processOf(handle);
    if (!process || module || !path || size == 0) {
        SetLastError(process ? ERROR_INVALID_PARAMETER : ERROR_INVALID_HANDLE);
        return 0;
    }
    const auto file = text::toWide(process->executable().native());
    // One place is kept for the final zero. With a size of 5, a path of 10 characters is cut to 4,
    // and 4 is returned.
    const auto length = std::min<std::size_t>(file.size(), size - 1);
    std::copy_n(file.data(), length, path);
    path[length] = L'\0';
    return static_cast<DWORD>(length);
}

int processDescriptor(HANDLE handle) {
    const auto process = std::dynamic_pointer_cast<platform::HostProcess>(platform::processOf(handle));
    return process ? process->descriptor() : -1;
}
