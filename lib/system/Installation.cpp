#include "system/Installation.h"

#include "common/Files.h"
#include "common/Folders.h"
#include "common/params/MainFile.h"
#include "platform/system/FileOwner.h"
#include "system/AgentPrograms.h"
#include "system/AppletFolder.h"
#include "text/Text.h"
#include "userenv.h"
#include "windows.h"

namespace common {
namespace {

namespace fs = std::filesystem;

bool isBelow(const fs::path& folder, const fs::path& place) {
    const auto way = folder.lexically_relative(place);
    return !way.empty() && way != "." && *way.begin() != "..";
}

bool isAmongPrograms(const fs::path& folder) {
    return isBelow(folder, util::agentsFolder().parent_path());
}

// A user can replace programs in their profile, and in other folders where they may write.
bool isReplaceable(const fs::path& folder) {
    wchar_t profiles[MAX_PATH];
    DWORD size = MAX_PATH;
    return !GetProfilesDirectoryW(profiles, &size) || isBelow(folder, text::toUtf8(profiles)) ||
           platform::isSharedFolder(folder);
}

Installation find(const fs::path& folder) {
    std::error_code unknown;
    const bool isAgent =
        folder.parent_path() == util::agentsFolder() || fs::exists(folder / agentFile, unknown);
    const bool isThere = isAmongPrograms(folder);
    return {folder, isAgent, isThere || !isReplaceable(folder),
            isThere || folder.parent_path() == util::appletBaseFolder(), firstFolderOf(folder)};
}

} // namespace

const Installation& Installation::own() {
    static const auto installation = find(util::getModuleDirectory());
    return installation;
}

fs::path firstFolderOf(const fs::path& folder) {
    // In other folders, a user could have written the file.
    const auto first = isAmongPrograms(folder) ? readFile(folder / firstFolderFile) : std::string();
    return first.empty() ? folder : fs::path(first);
}

} // namespace common
