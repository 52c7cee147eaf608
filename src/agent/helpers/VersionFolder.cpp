#include "agent/helpers/VersionFolder.h"

#include <algorithm>
#include <cctype>
#include <system_error>
#include <vector>

#include "text/IgnoreCase.h"

namespace solvane::unattended {
namespace {

constexpr char downloads[] = "downloads";
constexpr const char* otherFolders[] = {downloads, "IPC", "IPC.new", "unpacking", "replaced"};

} // namespace

bool isFolderName(const std::string& version) {
    const bool isPlain = std::all_of(version.begin(), version.end(), [](unsigned char c) {
        return c >= 0x80 || std::isalnum(c) || c == '.' || c == '-' || c == '_' || c == '+';
    });
    // Some file systems leave out dots at the end.
    return isPlain && !version.empty() && version.back() != '.' &&
           std::none_of(std::begin(otherFolders), std::end(otherFolders),
                        [&](const char* name) { return common::equalsIgnoringCase(version, name); });
}

std::filesystem::path makeDownloadFolder(const std::filesystem::path& home, const std::string& version,
                                         common::ILogger& logger) {
    if (!isFolderName(version)) return {};
    std::error_code error;
    std::filesystem::remove_all(home / downloads, error);
    const auto folder = home / downloads / version;
    std::filesystem::create_directories(folder, error);
    if (!error) return folder;
    logger.error("Could not create folder %s, because of the following error: %s.", folder.c_str(),
                 error.message().c_str());
    return {};
}

void removeOtherVersions(const std::filesystem::path& home, const std::string& version,
                         const std::string& program) {
    std::error_code error, ignored;
    std::vector<std::filesystem::path> others;
    for (std::filesystem::directory_iterator entry(home, error), end; !error && entry != end;
         entry.increment(error)) {
        const auto name = entry->path().filename().string();
        if (name != version && isFolderName(name) &&
            std::filesystem::exists(entry->path() / program, ignored))
            others.push_back(entry->path());
    }
    for (const auto& other : others) std::filesystem::remove_all(other, ignored);
}

} // namespace solvane::unattended
