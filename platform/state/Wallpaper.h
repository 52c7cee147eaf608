#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "windef.h"

// The picture on the desktop, which belongs to the user of a session.
namespace platform {

// Empty when there is none.
std::string wallpaper(DWORD session);
// False when nobody is signed in there.
bool setWallpaper(DWORD session, std::string_view path);
// Until the session ends.
bool setWallpaperForNow(DWORD session, std::string_view path);

// A folder that changes whenever the computer's own screen is to show another one.
std::filesystem::path wallpaperFolder();
void announceWallpaper();

} // namespace platform
