#include "platform/state/Wallpaper.h"

#include <fstream>

#include "platform/state/Database.h"
#include "platform/state/MachineFolder.h"
#include "platform/state/Sessions.h"
#include "text/Text.h"

namespace platform {
namespace {

std::string settingOf(const Account& user) {
    return "wallpaper of " + text::toUtf8(user.sid);
}

} // namespace

std::string wallpaper(DWORD session) {
    if (auto rows = database::query("SELECT wallpaper FROM session WHERE id = ?", session); rows.next()) {
        if (const auto now = rows.get<std::optional<std::string>>(0)) return *now;
    }
    const auto found = findSession(session);
    if (!found || !found->user) return {};
    auto rows = database::query("SELECT value FROM setting WHERE name = ?", settingOf(*found->user));
    return rows.next() ? rows.get<std::string>(0) : std::string();
}

bool setWallpaper(DWORD session, std::string_view path) {
    const auto found = findSession(session);
    if (!found || !found->user) return false;
    database::Transaction transaction;
    database::run("INSERT OR REPLACE INTO setting (name, value) VALUES (?, ?)", settingOf(*found->user),
                  path);
    database::run("UPDATE session SET wallpaper = NULL WHERE id = ?", session);
    transaction.commit();
    announceWallpaper();
    return true;
}

bool setWallpaperForNow(DWORD session, std::string_view path) {
    if (database::run("UPDATE session SET wallpaper = ? WHERE id = ? AND account IS NOT NULL", path,
                      session) == 0) {
        return false;
    }
    announceWallpaper();
    return true;
}

std::filesystem::path wallpaperFolder() {
    auto folder = machineFolder() / "wallpaper";
    std::error_code ignored;
    std::filesystem::create_directory(folder, ignored);
    return folder;
}

void announceWallpaper() {
    const auto sign = wallpaperFolder() / "changed";
    std::error_code ignored;
    std::filesystem::remove(sign, ignored);
    std::ofstream{sign};
}

} // namespace platform
