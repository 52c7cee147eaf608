#pragma once

#include <filesystem>

#include "fileapi.h"

// The folders in which sessions' clients run.
namespace common::util {

enum class AppletFolderResult : int {
    Created = 0,
    NoBaseFolder = 1,
    NoTempFolder = 2,
    // The folder could not become the current directory, and has been removed.
    NotEntered = 3,
};

// In the user's local application data. Empty when Windows has no such folder.
std::filesystem::path appletBaseFolder();

// Makes a new folder in the base folder and makes it the current directory. `tempFolder` is empty after a
// failure.
AppletFolderResult createAppletTempFolder(std::filesystem::path& baseFolder,
                                          std::filesystem::path& tempFolder);

using MoveFileFunction = decltype(&MoveFileExW);

// Deletes a folder with all that it holds. Follows no links. A file that is still in use after a second is
// left to `fallback`: MoveFileExW deletes it at the next restart.
void deleteFolderTree(const std::filesystem::path& path, MoveFileFunction fallback);

// Deletes a client's folder, also while its programs run. What stays until the restart gets another name, so
// the place is free at once.
bool removeFolder(const std::filesystem::path& path);

} // namespace common::util
