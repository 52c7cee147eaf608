#include "system/SystemInformation.h"

#include <algorithm>
#include <chrono>
#include <string_view>
#include <vector>

#include <openssl/evp.h>
#include <boost/algorithm/string/join.hpp>

#include "common/RegKey.h"
#include "iphlpapi.h"
#include "text/Base64.h"
#include "text/Text.h"
#include "windows.h"

namespace {

std::wstring GetRegistryKeyString(const wchar_t* path, const wchar_t* name) {
    common::util::RegKey key;
    const auto opened = RegOpenKeyExW(HKEY_LOCAL_MACHINE, path, 0, KEY_READ, key.receive());
    if (opened != ERROR_SUCCESS) {
        if (opened != ERROR_FILE_NOT_FOUND) {
            common::Logger("GetRegistryKeyString")
                .error("Function 'RegOpenKeyEx' failed with sub-key '%s' and value '%s'.",
                       text::toUtf8(path).c_str(), text::toUtf8(name).c_str());
        }
        return {};
    }
    return common::util::readText(key.get(), name).value_or(L"");
}

// What the maker entered, or else what the firmware says.
std::wstring makersText(const wchar_t* makersName, const wchar_t* firmwareName) {
    const auto text = GetRegistryKeyString(
        L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\WindowsUpdate\\OemInfo", makersName);
    return text.empty()
               ? GetRegistryKeyString(L"SYSTEM\\CurrentControlSet\\Control\\SystemInformation", firmwareName)
               : text;
}

} // namespace

SystemInformation::SystemInformation() : _logger("SystemInformation") {}

std::string SystemInformation::getHostName() const {
    char name[MAX_COMPUTERNAME_LENGTH + 1];
    DWORD size = sizeof(name);
    if (GetComputerNameA(name, &size)) return {name, size};
    _logger.error("Getting hostname failed!");
    return {};
}

std::vector<platform::NetworkAdapterInfo> SystemInformation::getNetworkAdapters() const {
    // Adapters may come between two calls.
    std::vector<IP_ADAPTER_ADDRESSES> buffer;
    ULONG size = 0;
    ULONG result = ERROR_BUFFER_OVERFLOW;
    for (int attempt = 0; result == ERROR_BUFFER_OVERFLOW && attempt < 3; ++attempt) {
        buffer.resize(size / sizeof(IP_ADAPTER_ADDRESSES) + 1);
        size = static_cast<ULONG>(buffer.size() * sizeof(IP_ADAPTER_ADDRESSES));
        result = GetAdaptersAddresses(0, 0, nullptr, buffer.data(), &size);
    }
    std::vector<platform::NetworkAdapterInfo> adapters;
    if (result != ERROR_SUCCESS) return adapters;
    for (const auto* record = buffer.data(); record; record = record->Next) {
        auto& adapter = adapters.emplace_back();
        const auto length = std::min<std::size_t>(record->PhysicalAddressLength, sizeof(adapter.address));
        std::copy_n(record->PhysicalAddress, length, adapter.address);
        adapter.description = record->Description;
    }
    return adapters;
}

std::string SystemInformation::getMacAddresses() const {
    std::string addresses;
    for (const auto& adapter : getNetworkAdapters()) {
        if (!addresses.empty()) addresses += ", ";
        addresses += common::util::toHex(adapter.address, sizeof(adapter.address));
    }
    return addresses;
}

std::vector<std::string> SystemInformation::getIpAddressList() const {
    std::vector<IP_ADAPTER_INFO> buffer(1);
    auto size = static_cast<ULONG>(sizeof(IP_ADAPTER_INFO));
    auto result = GetAdaptersInfo(buffer.data(), &size);
    // Adapters may come between two calls.
    for (int attempt = 0; result == ERROR_BUFFER_OVERFLOW && attempt < 3; ++attempt) {
        buffer.resize(size / sizeof(IP_ADAPTER_INFO) + 1);
        size = static_cast<ULONG>(buffer.size() * sizeof(IP_ADAPTER_INFO));
        result = GetAdaptersInfo(buffer.data(), &size);
    }
    if (result != ERROR_SUCCESS) return {"N/A"};
    std::vector<std::string> addresses;
    for (const auto* adapter = buffer.data(); adapter; adapter = adapter->Next) {
        const std::string address = adapter->IpAddressList.IpAddress.String;
        const bool isUsable = address.rfind("127.0.0.1", 0) != 0 && address.rfind("0.0.0.0", 0) != 0;
        if (isUsable) addresses.push_back(address);
    }
    return addresses;
}

std::string SystemInformation::getIpAddresses() const {
    return boost::algorithm::join(getIpAddressList(), ", ");
}

std::wstring SystemInformation::getOsName() const {
    OSVERSIONINFOEXW version{sizeof(version), 0, 0, 0, 0};
    if (!GetVersionExW(&version)) return L"N/A";
    DWORD product = 0;
    GetProductInfo(version.dwMajorVersion, version.dwMinorVersion, 0, 0, &product);
    SYSTEM_INFO system;
    GetNativeSystemInfo(&system);

    std::wstring name = L"Windows ";
    if (version.dwMajorVersion == 10 && version.wProductType == VER_NT_WORKSTATION) {
        name += version.dwBuildNumber < 22000 ? L"10 " : L"11 ";
    }
    name += product == PRODUCT_PROFESSIONAL ? L"Pro " : L"An unknown product ";
    if (system.wProcessorArchitecture == PROCESSOR_ARCHITECTURE_INTEL) name += L"x86 ";
    return name;
}

std::wstring SystemInformation::getOsVersion() const {
    OSVERSIONINFOEXW version{sizeof(version), 0, 0, 0, 0};
    if (!GetVersionExW(&version)) return L"N/A";
    return std::to_wstring(version.dwMajorVersion) + L"." + std::to_wstring(version.dwMinorVersion) +
           L" (Build " + std::to_wstring(version.dwBuildNumber & 0xFFFF) + L")";
}

std::wstring SystemInformation::getProcessorName() const {
    const auto name =
        GetRegistryKeyString(L"HARDWARE\\DESCRIPTION\\System\\CentralProcessor\\0", L"ProcessorNameString");
    return name.substr(std::min(name.size(), name.find_first_not_of(L" \t")));
}

std::wstring SystemInformation::getSystemManufacturer() const {
    return makersText(L"IniOem", L"SystemManufacturer");
}

std::wstring SystemInformation::getSystemModel() const {
    return makersText(L"WbemProduct", L"SystemProductName");
}

std::wstring SystemInformation::getBiosVersion() const {
    const auto version = GetRegistryKeyString(L"HARDWARE\\DESCRIPTION\\System", L"SystemBiosVersion");
    return version.empty() ? GetRegistryKeyString(L"SYSTEM\\CurrentControlSet\\Control\\SystemInformation",
                                                  L"BIOSVersion")
                           : version;
}

ProcessorInfo SystemInformation::getProcessorInfo() const {
    ProcessorInfo processor;
    processor.name = getProcessorName();
    SYSTEM_INFO system;
    GetNativeSystemInfo(&system);
    if (system.wProcessorArchitecture == PROCESSOR_ARCHITECTURE_INTEL) processor.architecture = L"x86";
    processor.logicalProcessorCount = system.dwNumberOfProcessors;
    return processor;
}

std::int64_t SystemInformation::getLastBootTime() const {
    using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration_cast<Ticks>(now).count() -
           static_cast<std::int64_t>(GetTickCount64()) * 10'000;
}

platform::OperatingEnvironment SystemInformation::collectOperatingEnvironment() const {
    platform::OperatingEnvironment environment;
    environment.osName = getOsName();
    environment.osVersion = getOsVersion();
    environment.computerName = text::toWide(getHostName());
    environment.systemModel = getSystemModel();
    environment.systemManufacturer = getSystemManufacturer();
    environment.processor = getProcessorInfo();
    environment.biosVersion = getBiosVersion();
    environment.lastBootTime = getLastBootTime();
    return environment;
}

platform::MemoryUsage SystemInformation::collectMemoryUsage() const {
    MEMORYSTATUSEX status{};
    status.dwLength = sizeof(status);
    GlobalMemoryStatusEx(&status);
    return {status.ullTotalPhys, status.ullAvailPhys, status.ullTotalVirtual, status.ullAvailVirtual};
}

namespace common {

std::string computeHostId() {
    const SystemInformation system;
    std::string facts = system.getHostName() + system.getMacAddresses();
    for (const auto& fact : {system.getOsName(), system.getProcessorName(), system.getSystemManufacturer(),
                             system.getSystemModel()}) {
        for (const char16_t unit : text::toUtf16(fact)) {
            facts += static_cast<char>(unit & 0xFF);
            facts += static_cast<char>(unit >> 8);
        }
    }
    // An identifier, no protection: MD5 is what every installed client has been known by.
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int length = 0;
    EVP_Digest(facts.data(), facts.size(), digest, &length, EVP_md5(), nullptr);
    return util::toHex(digest, length);
}

} // namespace common
