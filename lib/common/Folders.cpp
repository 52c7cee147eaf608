#include "common/Folders.h"

#include <array>

#include "common/logging/Logger.h"
#include "text/Text.h"
#include "windows.h"

namespace common::util {

namespace fs = std::filesystem;

fs::path getModulePath() {
    std::array<wchar_t, 4096> path{};
    GetModuleFileNameW(nullptr, path.data(), static_cast<DWORD>(path.size()));
    return text::toUtf8(path.data());
}

fs::path getModuleDirectory() {
    return getModulePath().parent_path();
}

std::string getCompanyOfFolder() {
    const auto name = getModuleDirectory().filename().string();
    return name.find_first_not_of("0123456789") == std::string::npos ? name : std::string();
}

fs::path getAppDataFolder() {
    const auto folder = getModuleDirectory() / "appdata";
    return createAndSetFullAccessRightsToDirectory(folder) ? folder : fs::path();
}

fs::path getCurrentDirectory() {
    std::error_code error;
    return fs::current_path(error);
}

fs::path getSystemDirectory() {
    std::array<wchar_t, 1024> path{};
    const auto length = GetSystemDirectoryW(path.data(), static_cast<DWORD>(path.size()));
    return length > 0 && length < path.size() ? text::toUtf8(path.data()) : "";
}

bool createAndSetFullAccessRightsToDirectory(const fs::path& path) {
    std::error_code error;
    // Nobody but its owner removes or renames what lies there.
    constexpr auto shared = fs::perms::all | fs::perms::sticky_bit;
    const auto status = fs::status(path, error);
    if (fs::exists(status)) {
        const bool isOpen = (status.permissions() & fs::perms::others_write) != fs::perms::none;
        if (isOpen) fs::permissions(path, fs::perms::sticky_bit, fs::perm_options::add, error);
        return true;
    }
    fs::create_directories(path, error);
    if (error) {
        Logger("createAndSetFullAccessRightsToDirectory")
            .error("cannot create directory %s, error code: %s", path.c_str(), error.message().c_str());
        return false;
    }
    fs::permissions(path, shared, error);
    return true;
}

std::error_code createPrivateDirectory(const fs::path& path) {
    std::error_code error;
    fs::create_directories(path, error);
    if (!error) fs::permissions(path, fs::perms::owner_all, error);
    return error;
}

} // namespace common::util
