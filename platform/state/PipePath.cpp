#include "platform/state/PipePath.h"

#include <fcntl.h>
#include <sys/un.h>

#include <cstdint>
#include <cstdio>
#include <map>
#include <mutex>

#include "platform/state/MachineFolder.h"
#include "platform/state/PrivateFolder.h"
#include "text/Url.h"

namespace platform {
namespace {

constexpr std::size_t longestPath = sizeof(sockaddr_un::sun_path) - 1;
constexpr std::size_t longestName = 80;

// Keeps the beginning of a long name and adds a checksum. The result is the same in all processes.
std::string shorten(const std::string& name) {
    if (name.size() <= longestName) return name;
    std::uint64_t hash = 0xCBF29CE484222325;
    for (const unsigned char c : name) hash = (hash ^ c) * 0x100000001B3;
    char digits[17];
    std::snprintf(digits, sizeof digits, "%016llX", static_cast<unsigned long long>(hash));
    return name.substr(0, longestName - sizeof digits) + "~" + digits;
}

// A second, short path to a folder, through a descriptor that stays open until the process ends.
std::string shortPath(const std::filesystem::path& folder) {
    static std::mutex mutex;
    static std::map<std::filesystem::path, int> folders;
    const std::lock_guard lock(mutex);
    auto [known, isNew] = folders.try_emplace(folder, -1);
    if (known->second < 0) known->second = ::open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
    return "/proc/self/fd/" + std::to_string(known->second);
}

} // namespace

std::string pipePath(std::string_view name) {
    const auto folder = machineFolder() / "pipes";
    // Only accounts of this machine can connect.
    makePrivateFolder(folder);
    const auto file = shorten(common::util::urlEncode(name));
    const auto path = (folder / file).string();
    return path.size() <= longestPath ? path : shortPath(folder) + "/" + file;
}

} // namespace platform
