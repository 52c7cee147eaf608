#include "system/AppletFolder.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "common/RegKey.h"
#include "shlobj.h"
#include "text/Text.h"
#include "windows.h"

namespace common::util {

namespace fs = std::filesystem;

namespace {

constexpr auto runOnceKey = L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce";

std::size_t lengthOf(const fs::path& path) {
    return text::toWide(path.string()).size();
}

bool enter(const fs::path& folder) {
    std::error_code failure;
    fs::current_path(folder, failure);
    return !failure;
}

bool isPendingDeletion(const std::wstring& name) {
    RegKey key;
    if (RegOpenKeyExW(HKEY_LOCAL_MACHINE, L"SYSTEM\\CurrentControlSet\\Control\\Session Manager", 0,
                      KEY_READ | KEY_WOW64_64KEY, key.receive()) != ERROR_SUCCESS) {
        return false;
    }
    const auto list = readText(key.get(), L"PendingFileRenameOperations", REG_MULTI_SZ);
    return list && list->find(name) != std::wstring::npos;
}

bool isRunOnce(HKEY root, const std::wstring& name) {
    RegKey key;
    if (RegOpenKeyExW(root, runOnceKey, 0, KEY_READ | KEY_WOW64_64KEY, key.receive()) != ERROR_SUCCESS)
        return false;
    const auto values = valuesOf(key.get());
    return std::any_of(values.begin(), values.end(), [&](const RegValue& value) {
        return value.name.find(name) != std::wstring::npos ||
               readText(key.get(), value.name, value.type).value_or(L"").find(name) != std::wstring::npos;
    });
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
    wchar_t localData[MAX_PATH];
    if (!SHGetSpecialFolderPathW(nullptr, localData, CSIDL_LOCAL_APPDATA, FALSE)) return {};
    const auto folder = fs::path(text::toUtf8(localData)) / "Veyradesk Remote Support Applet";
    if (lengthOf(folder) >= MAX_PATH) return {};
    const bool exists = CreateDirectoryW(text::toWide(folder.string()).c_str(), nullptr) ||
                        GetLastError() == ERROR_ALREADY_EXISTS;
    return exists ? folder : fs::path();
}

AppletFolderResult createAppletTempFolder(fs::path& baseFolder, fs::path& tempFolder) {
    tempFolder.clear();
    baseFolder = appletBaseFolder();
    if (baseFolder.empty()) return AppletFolderResult::NoBaseFolder;

    for (unsigned number = 1; number <= 0xFFFE; ++number) {
        char name[sizeof("QDM0000.tmp")];
        std::snprintf(name, sizeof(name), "QDM%04X.tmp", number & 0xFFFF);
        // A folder that is about to vanish would take the new client with it.
        if (isScheduledForRemoval(text::toWide(name))) continue;

        const auto folder = baseFolder / name;
        if (!CreateDirectoryW(text::toWide(folder.string()).c_str(), nullptr)) {
            if (GetLastError() == ERROR_ALREADY_EXISTS) continue;
            return AppletFolderResult::NoTempFolder;
        }
        if (enter(folder)) {
            tempFolder = folder;
            return AppletFolderResult::Created;
        }
        enter(baseFolder);
        deleteFolderTree(folder, MoveFileExW);
        return AppletFolderResult::NotEntered;
    }
    return AppletFolderResult::NoTempFolder;
}

bool isScheduledForRemoval(const std::wstring& folderName) {
    return isPendingDeletion(folderName) || isRunOnce(HKEY_LOCAL_MACHINE, folderName) ||
           isRunOnce(HKEY_CURRENT_USER, folderName);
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
