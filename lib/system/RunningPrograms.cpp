// The computer's processes, and its user.

#include <cwchar>
#include <map>

#include "lmaccess.h"
#include "system/SystemInformation.h"
#include "system/WmiHelper.h"
#include "wingdi.h"

namespace {

std::uint64_t toNumber(const std::wstring& text) {
    return std::wcstoull(text.c_str(), nullptr, 10);
}

std::wstring fileNameOf(const std::wstring& path) {
    return path.substr(path.find_last_of(L"/\\") + 1);
}

template <typename Group>
void addGroups(std::vector<std::wstring>& names, NET_API_STATUS status, BYTE* groups, DWORD count,
               LPWSTR Group::*name) {
    if (status != NERR_Success) return;
    const auto* const found = reinterpret_cast<const Group*>(groups);
    for (DWORD i = 0; i < count; ++i) names.emplace_back(found[i].*name);
    NetApiBufferFree(groups);
}

} // namespace

platform::UserInfo SystemInformation::collectUserInfo() const {
    platform::UserInfo user;
    user.userName = getUserName();
    const auto* const name = user.userName.c_str();
    BYTE* groups = nullptr;
    DWORD count = 0, total = 0;
    const auto local = NetUserGetLocalGroups(nullptr, name, 0, LG_INCLUDE_INDIRECT, &groups,
                                             MAX_PREFERRED_LENGTH, &count, &total);
    addGroups(user.userGroups, local, groups, count, &LOCALGROUP_USERS_INFO_0::lgrui0_name);
    const auto global = NetUserGetGroups(nullptr, name, 0, &groups, MAX_PREFERRED_LENGTH, &count, &total);
    addGroups(user.userGroups, global, groups, count, &GROUP_USERS_INFO_0::grui0_name);
    user.locale = getCountryName();
    return user;
}

std::vector<platform::ProcessInfo> SystemInformation::getProcesses() const {
    // These are for the technician to read: the client ends only its own processes.
    WmiHelper helper(std::make_unique<common::Logger>("SystemInformation"));
    const std::vector<std::wstring> properties = {L"ProcessId", L"Name", L"ExecutablePath", L"WorkingSetSize",
                                                  L"PrivatePageCount"};
    const auto rows = helper.initialize() ? helper.queryValues(L"Win32_Process", properties)
                                          : std::vector<WmiHelper::Row>();
    if (rows.empty()) _logger.error("Cannot enumerate processes.");
    std::vector<platform::ProcessInfo> processes;
    for (const auto& row : rows) {
        if (row.size() != properties.size()) continue;
        auto& process = processes.emplace_back();
        process.pid = static_cast<std::uint32_t>(toNumber(row[0]));
        if (row[2] != WmiHelper::noValue) process.location = row[2];
        process.fileName = process.location.empty() ? row[1] : fileNameOf(process.location);
        process.physicalMemoryUsage = toNumber(row[3]);
        process.virtualMemoryUsage = toNumber(row[4]);
    }
    return processes;
}

std::vector<platform::WindowInfo> SystemInformation::getRunningApplications() const {
    std::vector<platform::WindowInfo> windows;
    EnumWindows(
        [](HWND handle, LPARAM list) -> BOOL {
            if (!IsWindowVisible(handle) || GetParent(handle)) return TRUE;
            constexpr int longest = 4096;
            wchar_t text[longest];
            platform::WindowInfo window;
            window.windowTitle.assign(text, static_cast<std::size_t>(GetWindowTextW(handle, text, longest)));
            if (window.windowTitle.empty()) return TRUE;
            window.className.assign(text, static_cast<std::size_t>(GetClassNameW(handle, text, longest)));
            DWORD process = 0;
            if (GetWindowThreadProcessId(handle, &process)) window.pid = process;
            reinterpret_cast<std::vector<platform::WindowInfo>*>(list)->push_back(std::move(window));
            return TRUE;
        },
        reinterpret_cast<LPARAM>(&windows));
    if (windows.empty()) return windows;
    std::map<std::uint32_t, std::wstring> locations;
    for (auto& process : getProcesses()) locations.emplace(process.pid, std::move(process.location));
    for (auto& window : windows) window.location = locations[window.pid];
    return windows;
}

platform::SystemParameters SystemInformation::collectSystemParameters() const {
    platform::SystemParameters parameters;
    parameters.operatingEnvironment = collectOperatingEnvironment();
    parameters.user = collectUserInfo();
    parameters.memoryUsage = collectMemoryUsage();
    parameters.IPAddresses = getIpAddressList();
    parameters.macAddresses = getNetworkAdapters();
    parameters.runningApplications = getRunningApplications();
    parameters.processes = getProcesses();
    parameters.services = getServices();
    parameters.startupApplications = getStartupApplications();
    parameters.installedApplications = getInstalledApplications();
    parameters.logicalDrives = getLogicalDrives();
    parameters.devices = getDevices();
    parameters.defaultBrowser = getDefaultBrowser();
    parameters.browsers = getBrowsers();
    return parameters;
}
