#include <chrono>
#include <future>

#include "common/AskAside.h"
#include "system/SystemInformation.h"
#include "windows.h"
#include "winnetwk.h"

namespace {

using platform::LogicalDrive;

constexpr auto longestWait = std::chrono::seconds(1);

const wchar_t* nameOf(UINT type) {
    constexpr const wchar_t* names[] = {L"removable", L"fixed", L"remote", L"CD-ROM", L"RAM disk"};
    return type >= DRIVE_REMOVABLE && type - DRIVE_REMOVABLE < std::size(names)
               ? names[type - DRIVE_REMOVABLE]
               : L"unknown";
}

std::wstring universalNameOf(const std::wstring& root) {
    std::vector<std::uint64_t> buffer(1024 / sizeof(std::uint64_t));
    auto size = static_cast<DWORD>(buffer.size() * sizeof(buffer[0]));
    auto result = WNetGetUniversalNameW(root.c_str(), UNIVERSAL_NAME_INFO_LEVEL, buffer.data(), &size);
    if (result == ERROR_MORE_DATA) {
        buffer.resize(size / sizeof(buffer[0]) + 1);
        size = static_cast<DWORD>(buffer.size() * sizeof(buffer[0]));
        result = WNetGetUniversalNameW(root.c_str(), UNIVERSAL_NAME_INFO_LEVEL, buffer.data(), &size);
    }
    if (result != ERROR_SUCCESS) return {};
    return reinterpret_cast<const UNIVERSAL_NAME_INFOW*>(buffer.data())->lpUniversalName;
}

LogicalDrive describe(LogicalDrive drive) {
    const auto* const root = drive.driveLetter.c_str();
    if (GetDriveTypeW(root) == DRIVE_REMOTE) drive.mountPoint = universalNameOf(drive.driveLetter);
    wchar_t name[261] = {}, fileSystem[261] = {};
    if (GetVolumeInformationW(root, name, std::size(name), nullptr, nullptr, nullptr, fileSystem,
                              std::size(fileSystem))) {
        drive.name = name;
        drive.fileSystem = fileSystem;
    }
    GetDiskFreeSpaceExW(root, &drive.freeSpace, &drive.totalSpace, nullptr);
    return drive;
}

std::wstring readDriveNames() {
    std::wstring names;
    // The list may have grown since its length was asked.
    for (DWORD length = GetLogicalDriveStringsW(0, nullptr); length > names.size();) {
        names.resize(length);
        length = GetLogicalDriveStringsW(length, names.data());
    }
    return names;
}

} // namespace

std::vector<LogicalDrive> SystemInformation::getLogicalDrives() const {
    std::vector<LogicalDrive> drives;
    std::vector<std::future<LogicalDrive>> answers;
    const auto names = readDriveNames();
    for (const auto* root = names.c_str(); *root; root += std::char_traits<wchar_t>::length(root) + 1) {
        const auto type = GetDriveTypeW(root);
        if (type == DRIVE_NO_ROOT_DIR) continue;
        auto& drive = drives.emplace_back();
        drive.driveLetter = root;
        drive.type = nameOf(type);
        answers.push_back(common::askAside([drive] { return describe(drive); }));
    }
    const auto latest = std::chrono::steady_clock::now() + longestWait;
    for (std::size_t i = 0; i < drives.size(); ++i) {
        if (answers[i].wait_until(latest) == std::future_status::ready) drives[i] = answers[i].get();
    }
    return drives;
}
