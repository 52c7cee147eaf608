#include "platform/system/ProcessTable.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <thread>

#include "platform/state/MachineFolder.h"
#include "platform/system/ProcessStatus.h"

namespace platform {
namespace {

// The environment with which a process was started. Each variable begins with a zero. Empty for ended
// processes, the kernel's threads, and processes of other users.
class Environment {
public:
    // The buffer is used again for the next process, since a search reads all of them.
    bool read(int directory, const char* process) {
        _size = 0;
        char path[32];
        std::snprintf(path, sizeof(path), "%s/environ", process);
        const int file = openat(directory, path, O_RDONLY | O_CLOEXEC);
        if (file < 0) return false;
        _buffer[0] = '\0';
        _size = 1;
        while (true) {
            const auto count = ::read(file, _buffer.data() + _size, _buffer.size() - _size);
            if (count <= 0) break;
            _size += static_cast<std::size_t>(count);
            if (_size < _buffer.size()) break;
            _buffer.resize(_buffer.size() * 2);
        }
        _buffer[_size] = '\0';
        close(file);
        return _size > 1;
    }

    // Returns null when the variable is not set.
    const char* find(std::string_view name) const {
        std::string key(1, '\0');
        key.append(name) += '=';
        const auto found = std::string_view(_buffer.data(), _size).find(key);
        return found == std::string_view::npos ? nullptr : _buffer.data() + found + key.size();
    }

private:
    std::string _buffer = std::string(32768, '\0');
    std::size_t _size = 0;
};

std::filesystem::path executableOf(int directory, const char* process) {
    char link[32];
    std::snprintf(link, sizeof(link), "%s/exe", process);
    char target[PATH_MAX];
    const auto size = readlinkat(directory, link, target, sizeof(target));
    std::string_view path(target, size < 0 ? 0 : static_cast<std::size_t>(size));
    // The file of a running program may have been replaced.
    constexpr std::string_view deleted = " (deleted)";
    if (path.size() > deleted.size() && path.substr(path.size() - deleted.size()) == deleted) {
        path.remove_suffix(deleted.size());
    }
    return path;
}

// Whether the process runs as the user of this process, or as the owner of the machine.
bool isOurs(int directory, const char* process, const std::string& machine) {
    struct stat status {};
    struct stat home {};
    return fstatat(directory, process, &status, 0) == 0 &&
           (status.st_uid == geteuid() ||
            (stat(machine.c_str(), &home) == 0 && status.st_uid == home.st_uid));
}

class Table {
public:
    Table() : _directory(opendir("/proc"), closedir), _machine(machineFolderOf(std::getenv)) {}

    std::optional<RunningProcess> find(const char* process) {
        if (!_directory) return std::nullopt;
        const auto id = static_cast<DWORD>(std::strtoul(process, nullptr, 10));
        const int directory = dirfd(_directory.get());
        // A process may choose its machine after its start.
        const bool isSelf = id == _self;
        // Ignore processes of other users of the host. Their names and variables prove nothing, and could be
        // very long.
        if (!isSelf && !isOurs(directory, process, _machine)) return std::nullopt;
        if (!_environment.read(directory, process) && !isSelf) return std::nullopt;

        auto executable = executableOf(directory, process);
        const char* const named = _environment.find("MACHINE_DIR");
        const bool isMember = isSelf || (named && *named) || executable.extension() == ".exe";
        if (executable.empty() || !isMember) return std::nullopt;
        if (!isSelf && !isOfThisMachine()) return std::nullopt;

        const char* const identity = _environment.find(identityVariable);
        return RunningProcess{id, std::move(executable),
                              isSelf || !identity ? processIdentity() : toIdentity(identity)};
    }

    // Returns the processes whose ids `isChosen` accepts.
    template <typename Choice>
    std::vector<RunningProcess> findAll(Choice isChosen) {
        std::vector<RunningProcess> processes;
        while (const dirent* entry = _directory ? readdir(_directory.get()) : nullptr) {
            if (entry->d_name[0] < '0' || entry->d_name[0] > '9') continue;
            if (!isChosen(static_cast<DWORD>(std::strtoul(entry->d_name, nullptr, 10)))) continue;
            if (auto process = find(entry->d_name)) processes.push_back(std::move(*process));
        }
        return processes;
    }

private:
    // Whether the environment leads to the same folder, by any path.
    bool isOfThisMachine() {
        auto folder = machineFolderOf([this](const char* name) { return _environment.find(name); });
        if (folder == _machine) return true;
        if (folder == _other) return false;
        std::error_code ignored;
        if (std::filesystem::equivalent(folder, _machine, ignored)) return true;
        _other = std::move(folder);
        return false;
    }

    const std::unique_ptr<DIR, int (*)(DIR*)> _directory;
    const DWORD _self = static_cast<DWORD>(getpid());
    const std::string _machine;
    // The machine folder of the last process that did not belong to this machine. There are often several of
    // one machine.
    std::string _other;
    Environment _environment;
};

} // namespace

std::vector<RunningProcess> runningProcesses() {
    return Table().findAll([](DWORD) { return true; });
}

std::vector<RunningProcess> ProcessWatch::look() {
    std::unordered_map<DWORD, unsigned> seen;
    auto processes = Table().findAll([&](DWORD id) {
        const auto known = _strangers.find(id);
        const unsigned looks = seen[id] = known == _strangers.end() ? 0 : known->second + 1;
        // Check such a process after 1, 2, 4, 8 ... calls, and then at every 32nd.
        return (looks & (looks - 1)) == 0 || looks % 32 == 0;
    });
    for (const auto& process : processes) seen.erase(process.id);
    _strangers = std::move(seen);
    return processes;
}

std::optional<RunningProcess> findProcess(DWORD id) {
    using namespace std::chrono_literals;
    const auto latest = std::chrono::steady_clock::now() + 1s;
    const auto name = std::to_string(id);
    Table table;
    if (auto process = table.find(name.c_str())) return process;
    // The process may have been starting its program at that moment.
    for (auto status = readProcessStatus(id);
         status && status->isStarting && std::chrono::steady_clock::now() < latest;
         status = readProcessStatus(id)) {
        std::this_thread::yield();
    }
    return table.find(name.c_str());
}

std::filesystem::path ownExecutable() {
    // The path at the start of the program, also if it is renamed later.
    static const auto path = executableOf(AT_FDCWD, "/proc/self");
    return path;
}

std::filesystem::path hostExecutable(DWORD id) {
    auto path = executableOf(AT_FDCWD, ("/proc/" + std::to_string(id)).c_str());
    // A program that runs from memory has no file.
    return path.native().rfind("/memfd:", 0) == 0 ? std::filesystem::path() : path;
}

} // namespace platform
