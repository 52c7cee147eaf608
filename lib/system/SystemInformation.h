#pragma once

#include <string>
#include <vector>

#include "common/logging/Logger.h"
#include "system/SystemParameters.h"

// Single facts about the computer. What Windows doesn't tell is empty.
class SystemInformation {
public:
    SystemInformation();

    // At most 15 characters, as other Windows computers see it.
    std::string getHostName() const;
    std::vector<platform::NetworkAdapterInfo> getNetworkAdapters() const;
    // "0a1b2c3d4e5f, 000000000000"
    std::string getMacAddresses() const;
    // The first IPv4 address of each adapter, the loopback's excepted; "N/A" when they can't be read.
    std::vector<std::string> getIpAddressList() const;
    // "192.168.0.7, 10.0.0.2"
    std::string getIpAddresses() const;
    // "Windows 10 Pro x86 ", with the blank at its end. "N/A" when unknown.
    std::wstring getOsName() const;
    // "10.0 (Build 19045)"
    std::wstring getOsVersion() const;
    std::wstring getProcessorName() const;
    std::wstring getSystemManufacturer() const;
    std::wstring getSystemModel() const;
    std::wstring getBiosVersion() const;
    std::string getBiosSerialNumber() const;
    ProcessorInfo getProcessorInfo() const;
    // In the user's language.
    std::wstring getCountryName() const;
    // "example.org\\anna"; empty outside a domain.
    std::wstring getUserName() const;
    // In steps of 100 nanoseconds since 1970.
    std::int64_t getLastBootTime() const;

    // -- The parts of the description.

    platform::OperatingEnvironment collectOperatingEnvironment() const;
    // Without the time zone.
    platform::UserInfo collectUserInfo() const;
    platform::MemoryUsage collectMemoryUsage() const;
    std::vector<platform::WindowInfo> getRunningApplications() const;
    // Of the whole computer.
    std::vector<platform::ProcessInfo> getProcesses() const;
    std::vector<platform::ServiceInfo> getServices() const;
    std::vector<platform::StartupApplication> getStartupApplications() const;
    std::vector<platform::InstalledApplication> getInstalledApplications() const;
    // A drive that does not answer in time has no sizes.
    std::vector<platform::LogicalDrive> getLogicalDrives() const;
    std::vector<platform::DeviceInfo> getDevices() const;
    platform::BrowserInfo getDefaultBrowser() const;
    std::vector<platform::BrowserInfo> getBrowsers() const;
    // All parts together. It may take seconds.
    platform::SystemParameters collectSystemParameters() const;

private:
    mutable common::Logger _logger;
};

namespace common {

// Identifies the computer by 32 hexadecimal digits. They change with its name, its network adapters, its
// system or its make.
std::string computeHostId();

} // namespace common
