#include "ExitCodes.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "Identity.h"
#include "platform/machine/Database.h"

namespace platform {
namespace {

constexpr DWORD places = 65536;
// In place of a status, which never has all bits set.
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
    // What lies behind the end of the file stays empty.
    [[maybe_unused]] const auto size = pread(file, &notes, sizeof(notes), placeOf(id, Announced));
    close(file);
    return notes;
}

struct Status {
    ProcessKey key;
    bool ended;
    int exitStatus;
};

std::optional<Status> readStatus(DWORD id) {
    std::ifstream file("/proc/" + std::to_string(id) + "/stat");
    std::string line;
    if (!std::getline(file, line)) return std::nullopt;
    // The second field is a name in brackets that may hold anything.
    const auto afterName = line.rfind(')');
    if (afterName == std::string::npos) return std::nullopt;
    std::istringstream rest(line.substr(afterName + 1));
    std::vector<std::string> fields{"pid", "name"};
    for (std::string field; rest >> field;) fields.push_back(std::move(field));
    constexpr std::size_t state = 2, startTime = 21, exitStatus = 51;
    if (fields.size() <= exitStatus) return std::nullopt;
    return Status{{id, std::stoull(fields[startTime])},
                  fields[state] == "Z" || fields[state] == "X",
                  std::stoi(fields[exitStatus])};
}

DWORD codeOf(int status, const std::optional<DWORD>& announced) {
    if (WIFEXITED(status)) {
        const auto code = static_cast<DWORD>(WEXITSTATUS(status));
        return announced && (*announced & 0xFF) == code ? *announced : code;
    }
    // Killed: by TerminateProcess, or from outside the machine. What dies of another signal has crashed.
    if (WTERMSIG(status) == SIGKILL && announced) return *announced;
    return 128 + static_cast<DWORD>(WTERMSIG(status));
}

// A program that the machine started notes its own exit code: the whole of it, and also when its parent is
// gone.
struct OwnExit {
    ProcessKey process;
    ExitCodes codes;
};

[[maybe_unused]] const bool notesOwnExit = [] {
    if (!std::getenv(identityVariable.data())) return false;
    const auto self = findProcessKey(static_cast<DWORD>(getpid()));
    return self && on_exit(
                       [](int code, void* data) {
                           const auto& own = *static_cast<const OwnExit*>(data);
                           if (own.process.id == static_cast<DWORD>(getpid())) {
                               own.codes.announce(own.process, static_cast<DWORD>(code));
                           }
                       },
                       new OwnExit{*self, ExitCodes()}) == 0;
}();

} // namespace

std::optional<ProcessKey> findProcessKey(DWORD id) {
    const auto status = readStatus(id);
    return status ? std::optional(status->key) : std::nullopt;
}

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
    // Asked before the file is read: a parent writes there first and lets go of the process afterwards.
    const auto status = readStatus(process.id);
    const bool exists = status && status->key.startTime == process.startTime;
    if (exists && !status->ended) return std::nullopt;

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
