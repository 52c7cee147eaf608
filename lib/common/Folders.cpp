#include "common/Folders.h"

#include <array>

#include "common/logging/Logger.h"
#include "platform/system/OwnFolder.h"
#include "text/Text.h"
#include "windows.h"

namespace common::util {

namespace fs = std::filesystem;

namespace {

fs::path makeOwn(const fs::path& name) {
    const auto folder = getModuleDirectory() / name;
    if (const auto error = createPrivateDirectory(folder))
        Logger("Folders").error("cannot make %s: %s", folder.c_str(), error.message().c_str());
    return folder;
}

} // namespace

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
    return makeOwn("appdata");
}

fs::path getServiceFolder() {
    return makeOwn("service");
}

fs::path getServiceLogFolder() {
    return makeOwn(getServiceFolder() / "logs");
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

std::error_code createPrivateDirectory(const fs::path& path) {
    return platform::makeOwnFolder(path);
}

} // namespace common::util
