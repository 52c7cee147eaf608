#include "system/AppletFolder.h"

#include <algorithm>
#include <vector>

#include "common/Folders.h"
#include "shlobj.h"
#include "text/Random.h"
#include "text/Text.h"
#include "windows.h"

namespace common::util {

namespace fs = std::filesystem;

namespace {

std::size_t lengthOf(const fs::path& path) {
    return text::toWide(path.string()).size();
}

bool enter(const fs::path& folder) {
    std::error_code failure;
    fs::current_path(folder, failure);
    return !failure;
}

std::vector<fs::directory_entry> entriesOf(const fs::path& folder) {
    std::vector<fs::directory_entry> entries;
    std::error_code failure;
    for (fs::directory_iterator next(folder, failure); next != fs::directory_iterator();
         next.increment(failure)) {
        entries.push_back(*next);
    }
    return entries;
}

bool isFolder(const fs::directory_entry& entry) {
    std::error_code unknown;
    return fs::is_directory(entry.symlink_status(unknown));
}

// What is gone already counts as deleted.
bool isDeleted(const fs::path& path) {
    std::error_code failure;
    fs::remove(path, failure);
    return !failure;
}

fs::path baseFolderPath() {
    wchar_t localData[MAX_PATH];
    if (!SHGetSpecialFolderPathW(nullptr, localData, CSIDL_LOCAL_APPDATA, FALSE)) return {};
    const auto folder = fs::path(text::toUtf8(localData)) / "Veyradesk Remote Support Applet";
    return lengthOf(folder) < MAX_PATH ? folder : fs::path();
}

void postpone(const fs::path& path, MoveFileFunction fallback) {
    if (fallback) fallback(text::toWide(path.string()).c_str(), nullptr, MOVEFILE_DELAY_UNTIL_REBOOT);
}

void deleteFile(const fs::path& path, MoveFileFunction fallback) {
    if (isDeleted(path)) return;
    Sleep(1000);
    if (!isDeleted(path)) postpone(path, fallback);
}

} // namespace

fs::path appletBaseFolder() {
    const auto folder = baseFolderPath();
    if (folder.empty()) return {};
    const bool exists = CreateDirectoryW(text::toWide(folder.string()).c_str(), nullptr) ||
                        GetLastError() == ERROR_ALREADY_EXISTS;
    return exists ? folder : fs::path();
}

bool isClientsPlace(const fs::path& folder) {
    return isAmongPrograms(folder) || folder.parent_path() == baseFolderPath();
}

AppletFolderResult createAppletTempFolder(fs::path& baseFolder, fs::path& tempFolder) {
    tempFolder.clear();
    baseFolder = appletBaseFolder();
    if (baseFolder.empty()) return AppletFolderResult::NoBaseFolder;

    // A folder that the next restart removes would take a new client of its name with it.
    const auto folder = baseFolder / ("QDM" + generateRandomString(8) + ".tmp");
    if (!CreateDirectoryW(text::toWide(folder.string()).c_str(), nullptr))
        return AppletFolderResult::NoTempFolder;
    if (enter(folder)) {
        tempFolder = folder;
        return AppletFolderResult::Created;
    }
    enter(baseFolder);
    deleteFolderTree(folder, MoveFileExW);
    return AppletFolderResult::NotEntered;
}

void deleteFolderTree(const fs::path& path, MoveFileFunction fallback) {
    constexpr std::size_t longestPath = 257;
    if (path.empty() || lengthOf(path) > longestPath) return;
    auto entries = entriesOf(path);
    const auto files = std::partition(entries.begin(), entries.end(), isFolder);
    std::for_each(entries.begin(), files, [&](const auto& folder) { deleteFolderTree(folder, fallback); });
    std::for_each(files, entries.end(), [&](const auto& file) { deleteFile(file, fallback); });
    if (!isDeleted(path)) postpone(path, fallback);
}

} // namespace common::util
