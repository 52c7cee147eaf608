#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "text/json/Json.h"

// The description of the computer that the client sends. Sizes are in bytes. What can't be read is empty or
// zero.

struct ProcessorInfo {
    std::wstring name;
    std::wstring architecture;
    std::uint64_t clockFrequency = 0; // in hertz
    std::uint32_t coreCount = 0;
    std::uint32_t logicalProcessorCount = 0;
    std::vector<std::string> features;
};

namespace platform {

struct OperatingEnvironment {
    std::wstring osName;
    std::wstring osVersion;
    std::wstring computerName;
    std::wstring systemModel;
    std::wstring systemManufacturer;
    ProcessorInfo processor;
    std::wstring biosVersion;
    std::wstring biosSerialNumber;
    std::wstring windowsDirectory;
    std::wstring systemDirectory;
    // In steps of 100 nanoseconds since 1970.
    std::int64_t lastBootTime = 0;
};

struct UserInfo {
    std::wstring userName;
    std::vector<std::wstring> userGroups;
    // The country.
    std::wstring locale;
    std::wstring timeZone;
};

struct MemoryUsage {
    std::uint64_t totalPhysicalMemory = 0;
    std::uint64_t freePhysicalMemory = 0;
    // The address space of the client itself.
    std::uint64_t totalVirtualMemory = 0;
    std::uint64_t freeVirtualMemory = 0;
};

struct NetworkAdapterInfo {
    // Zero where the adapter has no address of its own.
    std::uint8_t address[6] = {};
    std::wstring description;
};

struct WindowInfo {
    std::wstring windowTitle;
    std::wstring className;
    std::uint32_t pid = 0;
    std::wstring location;
};

struct ProcessInfo {
    std::uint32_t pid = 0;
    std::wstring fileName;
    std::wstring location;
    std::uint64_t physicalMemoryUsage = 0;
    // The memory that only this process uses.
    std::uint64_t virtualMemoryUsage = 0;
};

enum class ServiceType : std::uint32_t { Unknown, FileSystemDriver, KernelDriver, OwnProcess, SharedProcess };
enum class ServiceState : std::uint32_t {
    Unknown,
    ContinuePending,
    Pausing,
    Paused,
    Running,
    Starting,
    Stopping,
    Stopped
};
enum class ServiceStartType : std::uint32_t {
    Unknown,
    AutoStart,
    BootStart,
    DemandStart,
    Disabled,
    SystemStart
};

struct ServiceInfo {
    std::wstring displayName;
    std::wstring serviceName;
    ServiceType serviceType = ServiceType::Unknown;
    std::wstring serviceLocation;
    ServiceState currentState = ServiceState::Unknown;
    ServiceStartType startType = ServiceStartType::Unknown;
};

struct StartupApplication {
    std::wstring name;
    std::wstring description;
    std::wstring location;
    std::int32_t type = 0; // 1 for Run, 2 for RunOnce, 3 for RunOnceEx
};

struct InstalledApplication {
    std::wstring name;
    std::wstring publisher;
    std::string version;
    std::wstring location;
    std::uint64_t estimatedSize = 0;
};

struct LogicalDrive {
    std::wstring name;
    std::wstring type;
    std::wstring driveLetter;
    std::wstring mountPoint;
    std::wstring fileSystem;
    std::uint64_t totalSpace = 0;
    std::uint64_t freeSpace = 0;
};

struct DeviceInfo {
    std::wstring name;
    std::wstring type;
};

struct BrowserInfo {
    std::wstring name;
    std::wstring location;
    std::string version;

    bool operator==(const BrowserInfo& other) const {
        return name == other.name && location == other.location && version == other.version;
    }
};

// Absent parts are left out.
struct SystemParameters {
    std::optional<OperatingEnvironment> operatingEnvironment;
    std::optional<UserInfo> user;
    std::optional<MemoryUsage> memoryUsage;
    std::optional<std::vector<std::string>> IPAddresses;
    std::optional<std::vector<NetworkAdapterInfo>> macAddresses;
    std::optional<std::vector<WindowInfo>> runningApplications;
    std::optional<std::vector<ProcessInfo>> processes;
    std::optional<std::vector<ServiceInfo>> services;
    std::optional<std::vector<StartupApplication>> startupApplications;
    std::optional<std::vector<InstalledApplication>> installedApplications;
    std::optional<std::vector<LogicalDrive>> logicalDrives;
    std::optional<std::vector<DeviceInfo>> devices;
    std::optional<BrowserInfo> defaultBrowser;
    std::optional<std::vector<BrowserInfo>> browsers;
};

struct ProcessPerformanceInfo {
    std::wstring name;
    std::uint32_t pid = 0;
    // 100 for one busy processor.
    double processorUsage = 0;
    std::uint64_t physicalMemoryUsage = 0;
    // The whole address space.
    std::uint64_t virtualMemoryUsage = 0;
};

struct TrafficInfo {
    std::uint64_t bytesSentPerSecond = 0;
    std::uint64_t bytesReceivedPerSecond = 0;
};

bool toJsonValue(const SystemParameters& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);
bool toJsonValue(const OperatingEnvironment& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);
bool toJsonValue(const MemoryUsage& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);
bool toJsonValue(const LogicalDrive& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);
bool toJsonValue(const ProcessInfo& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);
bool toJsonValue(const ProcessPerformanceInfo& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);
bool toJsonValue(const TrafficInfo& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);

} // namespace platform
