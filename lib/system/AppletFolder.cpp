#include "system/AppletFolder.h"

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

// A file that is missing counts as deleted. Links are deleted, and not followed.
bool isDeleted(const fs::path& path) {
    std::error_code failure;
    fs::remove_all(path, failure);
    return !failure;
}

void deleteOrPostpone(const fs::path& path, MoveFileFunction fallback) {
    if (isDeleted(path)) return;
    Sleep(1000);
    if (!isDeleted(path) && fallback)
        fallback(text::toWide(path.string()).c_str(), nullptr, MOVEFILE_DELAY_UNTIL_REBOOT);
}

} // namespace

fs::path appletBaseFolder() {
    wchar_t localData[MAX_PATH];
    if (!SHGetSpecialFolderPathW(nullptr, localData, CSIDL_LOCAL_APPDATA, FALSE)) return {};
    const auto folder = fs::path(text::toUtf8(localData)) / "Veyradesk Remote Support Applet";
    return lengthOf(folder) < MAX_PATH ? folder : fs::path();
}

AppletFolderResult createAppletTempFolder(fs::path& baseFolder, fs::path& tempFolder) {
    tempFolder.clear();
    baseFolder = appletBaseFolder();
    if (!CreateDirectoryW(text::toWide(baseFolder.string()).c_str(), nullptr) &&
        GetLastError() != ERROR_ALREADY_EXISTS)
        return AppletFolderResult::NoBaseFolder;

    // The name is new: the next restart may delete a former folder by its name, and would delete this one.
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
    std::error_code missing;
    for (const auto& entry : fs::directory_iterator(path, missing)) deleteOrPostpone(entry, fallback);
    deleteOrPostpone(path, fallback);
}

bool removeFolder(const fs::path& path) {
    const fs::path old = path.string() + ".old-" + generateRandomString(8);
    std::error_code error, missing;
    fs::rename(path, old, error);
    if (error) {
        // Programs run in the folder. They can be moved, and the folder can't.
        fs::create_directory(old, missing);
        for (const auto& entry : fs::directory_iterator(path, missing))
            fs::rename(entry, old / entry.path().filename(), missing);
        fs::remove(path, missing);
    }
    deleteFolderTree(old, MoveFileExW);
    return !fs::exists(path, missing);
}

} // namespace common::util
