// What is installed on the computer, and connected to it.

#include <algorithm>
#include <chrono>
#include <utility>

#include "common/AskAside.h"
#include "common/RegKey.h"
#include "msi.h"
#include "setupapi.h"
#include "system/FileVersion.h"
#include "system/RegistryReaders.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "system/SystemInformation.h"
#include "text/Text.h"
#include "windows.h"

namespace {

using common::serviceutils::ServiceHandle;

// -- Services

template <typename Value, std::size_t count>
Value find(const std::pair<DWORD, Value> (&table)[count], DWORD key) {
    const auto* const row = std::find_if(std::begin(table), std::end(table),
                                         [key](const auto& each) { return each.first == key; });
    return row == std::end(table) ? Value::Unknown : row->second;
}

constexpr std::pair<DWORD, platform::ServiceType> serviceTypes[] = {
    {SERVICE_FILE_SYSTEM_DRIVER, platform::ServiceType::FileSystemDriver},
    {SERVICE_KERNEL_DRIVER, platform::ServiceType::KernelDriver},
    {SERVICE_WIN32_OWN_PROCESS, platform::ServiceType::OwnProcess},
    {SERVICE_WIN32_SHARE_PROCESS, platform::ServiceType::SharedProcess}};
constexpr std::pair<DWORD, platform::ServiceState> serviceStates[] = {
    {SERVICE_CONTINUE_PENDING, platform::ServiceState::ContinuePending},
    {SERVICE_PAUSE_PENDING, platform::ServiceState::Pausing},
    {SERVICE_PAUSED, platform::ServiceState::Paused},
    {SERVICE_RUNNING, platform::ServiceState::Running},
    {SERVICE_START_PENDING, platform::ServiceState::Starting},
    {SERVICE_STOP_PENDING, platform::ServiceState::Stopping},
    {SERVICE_STOPPED, platform::ServiceState::Stopped}};
constexpr std::pair<DWORD, platform::ServiceStartType> startTypes[] = {
    {SERVICE_AUTO_START, platform::ServiceStartType::AutoStart},
    {SERVICE_BOOT_START, platform::ServiceStartType::BootStart},
    {SERVICE_DEMAND_START, platform::ServiceStartType::DemandStart},
    {SERVICE_DISABLED, platform::ServiceStartType::Disabled},
    {SERVICE_SYSTEM_START, platform::ServiceStartType::SystemStart}};

platform::ServiceStartType startTypeOf(SC_HANDLE manager, LPCWSTR name) {
    const ServiceHandle service(OpenServiceW(manager, name, SERVICE_QUERY_CONFIG));
    DWORD size = 0;
    if (!service || QueryServiceConfigW(service.get(), nullptr, 0, &size) ||
        GetLastError() != ERROR_INSUFFICIENT_BUFFER) {
        return platform::ServiceStartType::Unknown;
    }
    std::vector<std::uint64_t> buffer(size / sizeof(std::uint64_t) + 1);
    auto* const configuration = reinterpret_cast<QUERY_SERVICE_CONFIGW*>(buffer.data());
    return QueryServiceConfigW(service.get(), configuration, size, &size)
               ? find(startTypes, configuration->dwStartType)
               : platform::ServiceStartType::Unknown;
}

// -- Programs

// Empty when the program's drive does not answer in time.
template <typename Text>
Text askProgram(const std::wstring& path, Text (*question)(const std::wstring& path)) {
    auto answer = common::askAside([=] { return question(path); });
    return answer.wait_for(std::chrono::seconds(1)) == std::future_status::ready ? answer.get() : Text();
}

std::wstring getProductProperty(const std::wstring& code, const wchar_t* name) {
    DWORD length = 0;
    if (MsiGetProductInfoExW(code.c_str(), nullptr, MSIINSTALLCONTEXT_MACHINE, name, nullptr, &length) !=
            ERROR_SUCCESS ||
        length == 0) {
        return {};
    }
    std::wstring value(++length, L'\0');
    const auto result =
        MsiGetProductInfoExW(code.c_str(), nullptr, MSIINSTALLCONTEXT_MACHINE, name, value.data(), &length);
    value.resize(result == ERROR_SUCCESS ? length : 0);
    return value;
}

// -- Devices

std::wstring getDeviceProperty(HDEVINFO devices, SP_DEVINFO_DATA& device, DWORD property) {
    DWORD size = 0;
    SetupDiGetDeviceRegistryPropertyW(devices, &device, property, nullptr, nullptr, 0, &size);
    std::wstring text(size / sizeof(wchar_t), L'\0');
    if (text.empty() ||
        !SetupDiGetDeviceRegistryPropertyW(devices, &device, property, nullptr,
                                           reinterpret_cast<BYTE*>(text.data()), size, nullptr)) {
        return {};
    }
    if (text.back() == L'\0') text.pop_back();
    return text;
}

// -- Browsers

constexpr auto browsersKey = L"SOFTWARE\\Clients\\StartMenuInternet";

std::wstring commandKeyOf(const std::wstring& browser) {
    return browsersKey + (L'\\' + browser) + L"\\shell\\open\\command";
}

// A command with arguments stays as it is.
std::wstring unquoteCommand(const std::wstring& command) {
    const bool isQuoted = command.size() >= 2 && command.front() == L'"' && command.back() == L'"';
    return isQuoted ? command.substr(1, command.size() - 2) : command;
}

std::vector<std::wstring> subkeysOf(HKEY root, const wchar_t* path) {
    std::vector<std::wstring> names;
    common::util::RegKey key;
    if (RegOpenKeyExW(root, path, 0, KEY_READ | KEY_WOW64_32KEY, key.receive()) != ERROR_SUCCESS)
        return names;
    wchar_t name[256];
    for (DWORD index = 0, length = std::size(name);
         RegEnumKeyExW(key.get(), index, name, &length, nullptr, nullptr, nullptr, nullptr) == ERROR_SUCCESS;
         ++index, length = std::size(name)) {
        names.emplace_back(name, length);
    }
    return names;
}

platform::BrowserInfo describeBrowser(const std::wstring& name, const std::wstring& command) {
    const auto location = unquoteCommand(command);
    return {name, location, askProgram(location, getFileVersion)};
}

} // namespace

std::vector<platform::ServiceInfo> SystemInformation::getServices() const {
    std::vector<platform::ServiceInfo> services;
    const ServiceHandle manager(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ENUMERATE_SERVICE));
    if (!manager) {
        _logger.error("Cannot establish a connection to the service control manager.");
        return services;
    }
    common::serviceutils::forEachService(manager.get(), [&](const auto& entry) {
        const auto& status = entry.ServiceStatusProcess;
        auto& service = services.emplace_back();
        if (entry.lpServiceName) service.serviceName = entry.lpServiceName;
        if (entry.lpDisplayName) service.displayName = entry.lpDisplayName;
        service.serviceType = find(serviceTypes, status.dwServiceType);
        service.currentState = find(serviceStates, status.dwCurrentState);
        if (status.dwProcessId != 0) {
            service.serviceLocation =
                text::toWide(common::wts::GetProcessImagePath(status.dwProcessId).native());
        }
        service.startType = startTypeOf(manager.get(), service.serviceName.c_str());
    });
    return services;
}

std::vector<platform::StartupApplication> SystemInformation::getStartupApplications() const {
    constexpr std::pair<const wchar_t*, std::int32_t> keys[] = {
        {L"Software\\Microsoft\\Windows\\CurrentVersion\\Run", 1},
        {L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce", 2},
        {L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnceEx", 3}};
    const std::pair<HKEY, REGSAM> views[] = {{HKEY_LOCAL_MACHINE, KEY_WOW64_32KEY},
                                             {HKEY_CURRENT_USER, KEY_WOW64_32KEY},
                                             {HKEY_LOCAL_MACHINE, KEY_WOW64_64KEY}};
    std::vector<platform::StartupApplication> programs;
    for (const auto& [path, type] : keys) {
        for (const auto& [root, view] : views) {
            common::util::RegKey key;
            if (RegOpenKeyExW(root, path, 0, KEY_READ | view, key.receive()) != ERROR_SUCCESS) continue;
            for (const auto& [name, command] : getRegistryValues(key.get()))
                programs.push_back({name, askProgram(command, getFileDescription), command, type});
        }
    }
    return programs;
}

std::vector<platform::InstalledApplication> SystemInformation::getInstalledApplications() const {
    constexpr std::uint64_t kilobyte = 1024;
    std::vector<platform::InstalledApplication> programs;
    std::wstring code(productCodeLength + 1, L'\0');
    for (DWORD index = 0; MsiEnumProductsExW(nullptr, nullptr, MSIINSTALLCONTEXT_MACHINE, index, code.data(),
                                             nullptr, nullptr, nullptr) == ERROR_SUCCESS;
         ++index) {
        const auto product = code.substr(0, productCodeLength);
        auto location = getProductProperty(product, L"InstallLocation");
        if (location.empty()) continue;
        auto& program = programs.emplace_back();
        program.name = getProductProperty(product, L"InstalledProductName");
        program.publisher = getProductProperty(product, L"Publisher");
        program.version = text::toUtf8(getProductProperty(product, L"VersionString"));
        program.location = std::move(location);
        program.estimatedSize =
            kilobyte *
            getRegistryDword(L"Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\" + product,
                             L"EstimatedSize");
    }
    return programs;
}

std::vector<platform::DeviceInfo> SystemInformation::getDevices() const {
    std::vector<platform::DeviceInfo> found;
    const auto devices = SetupDiGetClassDevsW(nullptr, nullptr, nullptr, DIGCF_PRESENT | DIGCF_ALLCLASSES);
    if (devices == INVALID_HANDLE_VALUE) {
        _logger.warning("Cannot retrieve list of available devices [ec:%u].", GetLastError());
        return found;
    }
    SP_DEVINFO_DATA device{sizeof(device), 0};
    for (DWORD index = 0; SetupDiEnumDeviceInfo(devices, index, &device); ++index) {
        auto name = getDeviceProperty(devices, device, SPDRP_DEVICEDESC);
        if (!name.empty())
            found.push_back({std::move(name), getDeviceProperty(devices, device, SPDRP_CLASS)});
    }
    SetupDiDestroyDeviceInfoList(devices);
    return found;
}

platform::BrowserInfo SystemInformation::getDefaultBrowser() const {
    auto name = GetRegistryKeyString(HKEY_CURRENT_USER, browsersKey);
    if (name.empty()) name = GetRegistryKeyString(HKEY_LOCAL_MACHINE, browsersKey);
    auto command = GetRegistryKeyString(HKEY_CURRENT_USER, commandKeyOf(name));
    if (command.empty()) command = GetRegistryKeyString(HKEY_LOCAL_MACHINE, commandKeyOf(name));
    if (command.empty()) command = GetRegistryKeyString(HKEY_CLASSES_ROOT, L"http\\shell\\open\\command");
    return describeBrowser(name, command);
}

std::vector<platform::BrowserInfo> SystemInformation::getBrowsers() const {
    std::vector<platform::BrowserInfo> browsers;
    for (const auto root : {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE}) {
        for (const auto& name : subkeysOf(root, browsersKey)) {
            auto browser = describeBrowser(name, GetRegistryKeyString(root, commandKeyOf(name)));
            if (std::find(browsers.begin(), browsers.end(), browser) == browsers.end())
                browsers.push_back(std::move(browser));
        }
    }
    return browsers;
}
