#include "platform/system/HostProcesses.h"

#include <dirent.h>
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>

namespace platform {
namespace {

// A line of /proc/ID/stat. The second field is a name in brackets that can contain any characters.
struct StatusLine {
    explicit StatusLine(char* line) {
        name = std::strchr(line, '(');
        char* const end = std::strrchr(line, ')');
        if (!name || !end || end[1] == '\0') return;
        ++name;
        *end = '\0';
        // The third field is a letter, and all others are numbers.
        char* next = end + 3;
        for (int field = 4; field <= 24; ++field) fields[field] = std::strtoull(next, &next, 10);
        isWhole = true;
    }

    const char* name;
    std::uint64_t fields[25] = {};
    bool isWhole = false;
};

// Returns an empty text when the process has ended.
bool readStatus(int folder, unsigned long id, char (&text)[1024]) {
    char path[32];
    std::snprintf(path, sizeof(path), "%lu/stat", id);
    const int file = openat(folder, path, O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    const auto size = read(file, text, sizeof(text) - 1);
    close(file);
    text[size > 0 ? size : 0] = '\0';
    return size > 0;
}

} // namespace

std::vector<HostProcessCounters> hostProcesses() {
    static const auto pageSize = static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
    constexpr DWORD kernelThreads = 2;
    constexpr int parent = 4, userTime = 14, systemTime = 15, startTime = 22, addressSpace = 23, pages = 24;

    std::vector<HostProcessCounters> processes;
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir("/proc"), closedir);
    if (!folder) return processes;
    HostProcessCounters system{kernelThreads, 0, "System", 0, 0, 0};
    bool hasSystem = false;
    while (const auto* const entry = readdir(folder.get())) {
        const auto id = std::strtoul(entry->d_name, nullptr, 10);
        char text[1024];
        if (id == 0 || !readStatus(dirfd(folder.get()), id, text)) continue;
        const StatusLine line(text);
        if (!line.isWhole) continue;

        const auto& fields = line.fields;
        const auto time = fields[userTime] + fields[systemTime];
        if (fields[parent] == kernelThreads || (id == kernelThreads && fields[addressSpace] == 0)) {
            system.processorTime += time;
            hasSystem = true;
            continue;
        }
        processes.push_back({static_cast<DWORD>(id), fields[startTime], line.name, time,
                             fields[pages] * pageSize, fields[addressSpace]});
    }
    if (hasSystem) processes.push_back(std::move(system));
    return processes;
}

} // namespace platform
