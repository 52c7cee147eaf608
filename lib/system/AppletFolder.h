#pragma once

#include <filesystem>

#include "fileapi.h"

// Where a downloaded session client is unpacked before it starts.
namespace common::util {

enum class AppletFolderResult : int {
    Created = 0,
    NoBaseFolder = 1,
    NoTempFolder = 2,
    // It could not become the current directory and is gone again.
    NotEntered = 3,
};

// In the user's local application data; empty when it can't be had.
std::filesystem::path appletBaseFolder();

// Makes a new folder there and makes it the current directory. `tempFolder` is empty after a failure.
AppletFolderResult createAppletTempFolder(std::filesystem::path& baseFolder,
                                          std::filesystem::path& tempFolder);

using MoveFileFunction = decltype(&MoveFileExW);

// What can't be deleted within a second is left to `fallback`, the system's MoveFileExW, for the next
// restart. Links are not followed.
void deleteFolderTree(const std::filesystem::path& path, MoveFileFunction fallback);

// The same for a client's folder, also from a program in it. What stays until the restart has another name.
bool removeFolder(const std::filesystem::path& path);

} // namespace common::util
