#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "windef.h"

// The wallpaper of a session's user.
namespace platform {

// Empty when there is none.
std::string wallpaper(DWORD session);
// Returns false when no user is signed in to the session.
bool setWallpaper(DWORD session, std::string_view path);
// Lasts until the session ends.
bool setWallpaperForNow(DWORD session, std::string_view path);

// This folder changes when the computer's own screen must show another wallpaper.
std::filesystem::path wallpaperFolder();
void announceWallpaper();

} // namespace platform
