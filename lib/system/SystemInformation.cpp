#include "system/SystemInformation.h"

#include <algorithm>
#include <chrono>
#include <vector>

#include <openssl/evp.h>
#include <boost/algorithm/string/join.hpp>

#include "common/RegKey.h"
#include "iphlpapi.h"
#include "lmaccess.h"
#include "shlobj.h"
#include "system/CpuInfo.h"
#include "system/OsName.h"
#include "system/RegistryReaders.h"
#include "system/WmiHelper.h"
#include "text/Base64.h"
#include "text/Text.h"
#include "windows.h"
#include "winnls.h"

namespace {

// The maker's text, or else the firmware's.
std::wstring makersText(const wchar_t* makersName, const wchar_t* firmwareName) {
    const auto text = GetRegistryKeyString(
        HKEY_LOCAL_MACHINE, L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\WindowsUpdate\\OemInfo",
        makersName);
    return text.empty()
               ? GetRegistryKeyString(HKEY_LOCAL_MACHINE,
                                      L"SYSTEM\\CurrentControlSet\\Control\\SystemInformation", firmwareName)
               : text;
}

std::wstring getSpecialFolderPath(int folder) {
    wchar_t path[MAX_PATH] = {};
    return FAILED(SHGetFolderPathW(nullptr, folder, nullptr, 0, path)) ? L"" : path;
}

} // namespace

SystemInformation::SystemInformation() : _logger("SystemInformation") {}

std::string SystemInformation::getHostName() const {
    char name[MAX_COMPUTERNAME_LENGTH + 1];
    DWORD size = sizeof(name);
    if (GetComputerNameA(name, &size)) return {name, size};
    common::Logger("AddressInfo").error("Getting hostname failed!");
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
        // The computer's identifier depends on the order.
        result = GetAdaptersAddresses(0, GAA_FLAG_INCLUDE_TUNNEL_BINDINGORDER, nullptr, buffer.data(), &size);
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
    const auto facts = common::readOsFacts();
    return facts ? common::composeOsName(*facts) : L"N/A";
}

std::wstring SystemInformation::getOsVersion() const {
    const auto facts = common::readOsFacts();
    if (!facts) return L"N/A";
    common::util::RegKey hotfix;
    const bool hasHotfix =
        RegOpenKeyExW(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion\\Hotfix\\Q246009",
                      0, KEY_READ, hotfix.receive()) == ERROR_SUCCESS;
    return common::composeOsVersion(facts->version, hasHotfix);
}

std::wstring SystemInformation::getProcessorName() const {
    const auto name = GetRegistryKeyString(
        HKEY_LOCAL_MACHINE, L"HARDWARE\\DESCRIPTION\\System\\CentralProcessor\\0", L"ProcessorNameString");
    return name.substr(std::min(name.size(), name.find_first_not_of(L" \t")));
}

std::wstring SystemInformation::getSystemManufacturer() const {
    return makersText(L"IniOem", L"SystemManufacturer");
}

std::wstring SystemInformation::getSystemModel() const {
    return makersText(L"WbemProduct", L"SystemProductName");
}

std::wstring SystemInformation::getBiosVersion() const {
    const auto version =
        GetRegistryKeyString(HKEY_LOCAL_MACHINE, L"HARDWARE\\DESCRIPTION\\System", L"SystemBiosVersion");
    return version.empty() ? GetRegistryKeyString(HKEY_LOCAL_MACHINE,
                                                  L"SYSTEM\\CurrentControlSet\\Control\\SystemInformation",
                                                  L"BIOSVersion")
                           : version;
}

std::string SystemInformation::getBiosSerialNumber() const {
    constexpr WmiHelper::Texts texts = {true,
                                        "Failed to initialize COM library. Error code: 0x%x",
                                        nullptr,
                                        "Failed to create IWbemLocator object. Error code: 0x%x",
                                        "Could not connect to CIMV server. Error code: 0x%x",
                                        "Could not set proxy blanket. Error code: 0x%x",
                                        "Query for BIOS failed. Error code: 0x%x"};
    WmiHelper helper(std::make_unique<common::Logger>("AddressInfo"), texts);
    if (!helper.initialize()) return {};
    std::string number;
    for (const auto& row : helper.query(L"Win32_BIOS", {L"SerialNumber"})) {
        if (!row.empty() && row != WmiHelper::noValue) number = text::toUtf8(row);
    }
    return number;
}

ProcessorInfo SystemInformation::getProcessorInfo() const {
    ProcessorInfo processor;
    processor.name = getProcessorName();
    SYSTEM_INFO system;
    GetNativeSystemInfo(&system);
    switch (system.wProcessorArchitecture) {
        case PROCESSOR_ARCHITECTURE_INTEL:
            processor.architecture = L"x86";
            break;
        case PROCESSOR_ARCHITECTURE_ARM:
            processor.architecture = L"ARM";
            break;
        case PROCESSOR_ARCHITECTURE_IA64:
            processor.architecture = L"Intel Itanium-based";
            break;
        case PROCESSOR_ARCHITECTURE_AMD64:
            processor.architecture = L"x64 (AMD or Intel)";
            break;
    }
    constexpr std::uint64_t mega = 1'000'000;
    processor.clockFrequency =
        mega * getRegistryDword(L"HARDWARE\\DESCRIPTION\\System\\CentralProcessor\\0", L"~MHz");
    const auto detected = CpuInfo::detect();
    processor.coreCount = detected.coreCount;
    processor.logicalProcessorCount = detected.logicalProcessorCount;
    processor.features = detected.features;
    return processor;
}

std::wstring SystemInformation::getCountryName() const {
    std::wstring name(
        static_cast<std::size_t>(GetLocaleInfoW(LOCALE_USER_DEFAULT, LOCALE_SCOUNTRY, nullptr, 0)), L'\0');
    const auto length = static_cast<int>(name.size());
    if (GetLocaleInfoW(LOCALE_USER_DEFAULT, LOCALE_SCOUNTRY, name.data(), length) != length || length == 0)
        return {};
    name.pop_back();
    return name;
}

std::wstring SystemInformation::getUserName() const {
    wchar_t name[4096] = {};
    DWORD length = std::size(name);
    return GetUserNameExW(NameDnsDomain, name, &length) ? name : L"";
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
    environment.biosSerialNumber = text::toWide(getBiosSerialNumber());
    environment.windowsDirectory = getSpecialFolderPath(CSIDL_WINDOWS);
    environment.systemDirectory = getSpecialFolderPath(CSIDL_SYSTEM);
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
    // MD5 protects nothing here. All installed clients are known by it.
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int length = 0;
    EVP_Digest(facts.data(), facts.size(), digest, &length, EVP_md5(), nullptr);
    return util::toHex(digest, length);
}

} // namespace common
