#include "agent/helpers/VersionFolder.h"

#include <algorithm>
#include <cctype>
#include <system_error>
#include <vector>

#include "text/IgnoreCase.h"

namespace solvane::unattended {
namespace {

constexpr char downloads[] = "downloads";
constexpr const char* otherFolders[] = {downloads, "IPC", "IPC.new", "unpacking"};

std::vector<std::filesystem::path> contentOf(const std::filesystem::path& folder) {
    std::vector<std::filesystem::path> paths;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error))
        paths.push_back(entry->path());
    return paths;
}

} // namespace

bool isFolderName(const std::string& version) {
    const bool isPlain = std::all_of(version.begin(), version.end(), [](unsigned char c) {
        return c >= 0x80 || std::isalnum(c) || c == '.' || c == '-' || c == '_' || c == '+';
    });
    // Windows drops dots at the end of a name.
    return isPlain && !version.empty() && version.back() != '.' &&
           std::none_of(std::begin(otherFolders), std::end(otherFolders),
                        [&](const char* name) { return common::equalsIgnoringCase(version, name); });
}

std::filesystem::path makeDownloadFolder(const std::filesystem::path& home, const std::string& version,
                                         common::ILogger& logger) {
    if (!isFolderName(version)) return {};
    const auto folder = home / downloads / version;
    logger.info("Empty download folder: %s", folder.parent_path().c_str());
    std::error_code error;
    std::filesystem::remove_all(folder.parent_path(), error);
    if (error) logger.warning("Remove all failed: %s", error.message().c_str());
    std::filesystem::create_directories(folder, error);
    if (!error) return folder;
    logger.error("Could not create folder %s, because of the following error: %s.", folder.c_str(),
                 error.message().c_str());
    return {};
}

void removeOtherVersions(const std::filesystem::path& home, const std::string& version,
                         const std::string& program) {
    std::error_code ignored;
    for (const auto& folder : contentOf(home)) {
        const auto name = folder.filename().string();
        if (name == version || !isFolderName(name) || !std::filesystem::is_directory(folder, ignored) ||
            !(std::filesystem::exists(folder / program, ignored) ||
              std::filesystem::is_empty(folder, ignored)))
            continue;
        // The program goes last: if the agent is killed now, the rest still counts as a version and goes the
        // next time.
        for (const auto& path : contentOf(folder)) {
            if (path.filename() != program) std::filesystem::remove_all(path, ignored);
        }
        std::filesystem::remove_all(folder, ignored);
    }
}

} // namespace solvane::unattended
