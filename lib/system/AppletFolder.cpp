#include "system/AppletFolder.h"

#include "shlobj.h"
#include "text/Random.h"
#include "text/Text.h"
#include "windows.h"

namespace common::util {

namespace fs = std::filesystem;

namespace {

// A file that is missing counts as deleted. Links are deleted, and not followed.
bool isDeleted(const fs::path& path) {
    std::error_code failure;
    fs::remove_all(path, failure);
    return !failure;
}

void deleteOrPostpone(const fs::path& path) {
    if (isDeleted(path)) return;
    Sleep(1000);
    if (!isDeleted(path))
        MoveFileExW(text::toWide(path.string()).c_str(), nullptr, MOVEFILE_DELAY_UNTIL_REBOOT);
}

} // namespace

fs::path appletBaseFolder() {
    wchar_t localData[MAX_PATH];
    if (!SHGetSpecialFolderPathW(nullptr, localData, CSIDL_LOCAL_APPDATA, FALSE)) return {};
    return fs::path(text::toUtf8(localData)) / "Veyradesk Remote Support Applet";
}

fs::path createAppletTempFolder() {
    const auto base = appletBaseFolder();
    if (base.empty()) return {};
    CreateDirectoryW(text::toWide(base.string()).c_str(), nullptr);
    // The name is new: the next restart may delete a former folder by its name, and would delete this one.
    const auto folder = base / ("QDM" + generateRandomString(8) + ".tmp");
    return CreateDirectoryW(text::toWide(folder.string()).c_str(), nullptr) ? folder : fs::path();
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
    for (const auto& entry : fs::directory_iterator(old, missing)) deleteOrPostpone(entry);
    deleteOrPostpone(old);
    return !fs::exists(path, missing);
}

} // namespace common::util
