/*
 * Reads the state of a host process from one line of /proc and reduces it to a few flags and a
 * key. The key joins the id with the start time, and isRunning reads the line again and compares
 * both. So a key that was stored earlier doesn't match a later process with the same id.
 */
#include "platform/system/ProcessStatus.h"

#include <unistd.h>

#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "processthreadsapi.h"

namespace platform {

std::optional<ProcessStatus> readProcessStatus(DWORD id) {
    const auto folder = "/proc/" + std::to_string(id);
    std::ifstream file(folder + "/stat");
    std::string line;
    if (!std::getline(file, line)) return std::nullopt;
    // The second field is a name in brackets that can contain any characters.
    const auto afterName = line.rfind(')');
    if (afterName == std::string::npos) return std::nullopt;
    // Searching from the end copes with a name such as "a) b": from "12 (a) b) S 1", the rest is "
    // S 1".
    std::istringstream rest(line.substr(afterName + 1));
    // Two placeholders stand for the part that was cut off, so the state gets index 2 and the
    // indexes below count from the start of the line.
    std::vector<std::string> fields{"pid", "name"};
    for (std::string field; rest >> field;) fields.push_back(std::move(field));

    constexpr std::size_t state = 2, flags = 8, startTime = 21, memory = 22, environmentEnd = 50,
                          exitStatus = 51;
    if (fields.size() <= exitStatus) return std::nullopt;
    constexpr unsigned long forkedOnly = 0x40;
    // The host also writes 0 for data of other users' processes that this user may not read.
    const bool hasNoEnvironment = fields[memory] != "0" && fields[environmentEnd] == "0";
    return ProcessStatus{{id, std::stoull(fields[startTime])},
                         hasNoEnvironment && access((folder + "/environ").c_str(), R_OK) == 0,
                         (std::stoul(fields[flags]) & forkedOnly) != 0,
                         fields[state] == "T",
                         fields[state] == "Z" || fields[state] == "X",
                         std::stoi(fields[exitStatus])};
}

bool isRunning(const ProcessKey& process) {
    const auto status = readProcessStatus(process.id);
    // An ended process whose parent has not read its status still has its line, so the start time
    // alone is not enough.
    return status && status->key.startTime == process.startTime && !status->hasEnded;
}

ProcessKey currentProcess() {
    return readProcessStatus(GetCurrentProcessId()).value().key;
}

} // namespace platform
