#include "platform/system/ExitCodes.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>

#include "platform/state/MachineFolder.h"
#include "platform/system/Identity.h"
#include "processthreadsapi.h"

namespace platform {
namespace {

constexpr DWORD places = 65536;
// Stands for a missing status. A real status never has all bits set.
constexpr std::uint32_t notEnded = 0xFFFFFFFF;

struct Note {
    std::uint64_t startTime;
    DWORD id;
    std::uint32_t value;

    bool isAbout(const ProcessKey& process) const {
        return id == process.id && startTime == process.startTime;
    }
};
enum Column { Announced, Observed, Columns };

off_t placeOf(DWORD id, Column column) {
    return static_cast<off_t>((id % places) * Columns + column) * static_cast<off_t>(sizeof(Note));
}

void write(const std::filesystem::path& path, Column column, const Note& note) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (file < 0) return;
    [[maybe_unused]] const auto written = pwrite(file, &note, sizeof(note), placeOf(note.id, column));
    close(file);
}

struct Notes {
    Note announced{};
    Note observed{};
};

Notes read(const std::filesystem::path& path, DWORD id) {
    Notes notes;
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return notes;
    // The part behind the end of the file stays empty.
    [[maybe_unused]] const auto size = pread(file, &notes, sizeof(notes), placeOf(id, Announced));
    close(file);
    return notes;
}

DWORD codeOf(int status, const std::optional<DWORD>& announced) {
    if (WIFEXITED(status)) {
        const auto code = static_cast<DWORD>(WEXITSTATUS(status));
        return announced && (*announced & 0xFF) == code ? *announced : code;
    }
    // SIGKILL comes from TerminateProcess or from the host. Other signals mean a crash.
    if (WTERMSIG(status) == SIGKILL && announced) return *announced;
    if (WTERMSIG(status) == SIGSEGV || WTERMSIG(status) == SIGBUS) return EXCEPTION_ACCESS_VIOLATION;
    return 128 + static_cast<DWORD>(WTERMSIG(status));
}

struct OwnExit {
    ProcessKey process;
    ExitCodes codes;
};

OwnExit* findOwnExit() {
    const auto self =
        std::getenv(identityVariable.data()) ? readProcessStatus(static_cast<DWORD>(getpid())) : std::nullopt;
    return self ? new OwnExit{self->key, ExitCodes()} : nullptr;
}

// A program that the machine has started stores its own full exit code, also when its parent has gone. Never
// destroyed, since it is used at the very end.
const OwnExit* const ownExit = findOwnExit();

void noteOwnExit(int code, void*) {
    // A child process without a program of its own ends separately.
    if (ownExit->process.id != static_cast<DWORD>(getpid())) return;
    ownExit->codes.announce(ownExit->process, static_cast<DWORD>(code));
}

[[maybe_unused]] const bool isOwnExitNoted = ownExit && on_exit(noteOwnExit, nullptr) == 0;

} // namespace

ExitCodes::ExitCodes() : ExitCodes(std::filesystem::absolute(machineFolder()) / "exit-codes") {}
ExitCodes::ExitCodes(std::filesystem::path file) : _file(std::move(file)) {}

void ExitCodes::announce(const ProcessKey& process, DWORD code) const {
    write(_file, Announced, {process.startTime, process.id, code});
}

void ExitCodes::expect(const ProcessKey& process) const {
    write(_file, Observed, {process.startTime, process.id, notEnded});
}

void ExitCodes::observe(const ProcessKey& process, int status) const {
    write(_file, Observed, {process.startTime, process.id, static_cast<std::uint32_t>(status)});
}

std::optional<DWORD> ExitCodes::find(const ProcessKey& process) const {
    // Read the status before the file: a parent writes into the file first, and releases the process
    // afterwards.
    const auto status = readProcessStatus(process.id);
    const bool exists = status && status->key.startTime == process.startTime;
    if (exists && !status->hasEnded) return std::nullopt;

    const auto notes = read(_file, process.id);
    const auto announced =
        notes.announced.isAbout(process) ? std::optional<DWORD>(notes.announced.value) : std::nullopt;
    if (exists) return codeOf(status->exitStatus, announced);
    const bool isObserved = notes.observed.isAbout(process) && notes.observed.value != notEnded;
    if (isObserved) return codeOf(static_cast<int>(notes.observed.value), announced);
    return announced;
}

std::optional<ProcessKey> ExitCodes::findLast(DWORD id) const {
    const auto notes = read(_file, id);
    const auto& last =
        notes.observed.startTime >= notes.announced.startTime ? notes.observed : notes.announced;
    if (last.id != id) return std::nullopt;
    return ProcessKey{last.id, last.startTime};
}

} // namespace platform
