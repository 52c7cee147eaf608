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

// What can't be deleted now is left to `fallback`, the system's own MoveFileExW, to delete at the next
// restart; null leaves it where it is. Waits a second for what resists. Links are deleted, not followed.
void deleteFolderTree(const std::filesystem::path& path, MoveFileFunction fallback);

// The same for a client's folder, also from a program that lies there. It first gets another name, so that
// what is left until the next restart is in nobody's way. Whether it has gone from its place.
bool removeFolder(const std::filesystem::path& path);

} // namespace common::util
