#include <ctime>

#include "system/SystemParameters.h"
#include "text/Base64.h"
#include "text/json/JsonRecord.h"

JSON_WRITTEN_RECORD(ProcessorInfo, name, architecture, clockFrequency, coreCount, logicalProcessorCount,
                    features)

namespace platform {
namespace {

// "2024-03-05T07:41:09", in UTC.
std::string toIsoTime(std::int64_t ticks) {
    const std::time_t seconds = ticks / 10'000'000;
    std::tm time{};
    gmtime_r(&seconds, &time);
    char text[32];
    return {text, std::strftime(text, sizeof(text), "%Y-%m-%dT%H:%M:%S", &time)};
}

const char* toString(ServiceType type) {
    constexpr const char* names[] = {"Unknown", "FileSystemDriver", "KernelDriver", "OwnProcess",
                                     "SharedProcess"};
    return names[static_cast<std::size_t>(type)];
}

const char* toString(ServiceState state) {
    constexpr const char* names[] = {"Unknown", "ContinuePending", "Pausing",  "Paused",
                                     "Running", "Starting",        "Stopping", "Stopped"};
    return names[static_cast<std::size_t>(state)];
}

const char* toString(ServiceStartType type) {
    constexpr const char* names[] = {"Unknown",     "AutoStart", "BootStart",
                                     "DemandStart", "Disabled",  "SystemStart"};
    return names[static_cast<std::size_t>(type)];
}

} // namespace

bool toJsonValue(const OperatingEnvironment& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator) {
    return persistence::JsonObjectWriter(target, allocator)
        .write("osName", record.osName)
        .write("osVersion", record.osVersion)
        .write("computerName", record.computerName)
        .write("systemModel", record.systemModel)
        .write("systemManufacturer", record.systemManufacturer)
        .write("processor", record.processor)
        .write("biosVersion", record.biosVersion)
        .write("biosSerialNumber", record.biosSerialNumber)
        .write("windowsDirectory", record.windowsDirectory)
        .write("systemDirectory", record.systemDirectory)
        .write("lastBootTime", toIsoTime(record.lastBootTime))
        .ok();
}

bool toJsonValue(const NetworkAdapterInfo& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator) {
    return persistence::JsonObjectWriter(target, allocator)
        .write("address", common::util::toHex(record.address, sizeof(record.address)))
        .write("description", record.description)
        .ok();
}

bool toJsonValue(const ServiceInfo& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator) {
    return persistence::JsonObjectWriter(target, allocator)
        .write("displayName", record.displayName)
        .write("serviceName", record.serviceName)
        .write("serviceType", toString(record.serviceType))
        .write("serviceLocation", record.serviceLocation)
        .write("currentState", toString(record.currentState))
        .write("startType", toString(record.startType))
        .ok();
}

JSON_WRITTEN_RECORD(UserInfo, userName, userGroups, locale, timeZone)
JSON_WRITTEN_RECORD(WindowInfo, windowTitle, className, pid, location)
JSON_WRITTEN_RECORD(ProcessInfo, pid, fileName, location, physicalMemoryUsage, virtualMemoryUsage)
JSON_WRITTEN_RECORD(StartupApplication, name, description, location, type)
JSON_WRITTEN_RECORD(InstalledApplication, name, publisher, version, location, estimatedSize)
JSON_WRITTEN_RECORD(LogicalDrive, name, type, driveLetter, mountPoint, fileSystem, totalSpace, freeSpace)
JSON_WRITTEN_RECORD(DeviceInfo, name, type)
JSON_WRITTEN_RECORD(BrowserInfo, name, location, version)
JSON_WRITTEN_RECORD(MemoryUsage, totalPhysicalMemory, freePhysicalMemory, totalVirtualMemory,
                    freeVirtualMemory)
JSON_WRITTEN_RECORD(ProcessPerformanceInfo, name, pid, processorUsage, physicalMemoryUsage,
                    virtualMemoryUsage)
JSON_WRITTEN_RECORD(TrafficInfo, bytesSentPerSecond, bytesReceivedPerSecond)

bool toJsonValue(const SystemParameters& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator) {
    persistence::JsonObjectWriter members(target, allocator);
    const auto add = [&](const char* name, const auto& part) {
        if (part) members.write(name, *part);
    };
    add("operatingEnvironment", record.operatingEnvironment);
    add("user", record.user);
    add("memoryUsage", record.memoryUsage);
    add("IPAddresses", record.IPAddresses);
    add("macAddresses", record.macAddresses);
    add("runningApplications", record.runningApplications);
    add("processes", record.processes);
    add("services", record.services);
    add("startupApplications", record.startupApplications);
    add("installedApplications", record.installedApplications);
    add("logicalDrives", record.logicalDrives);
    add("devices", record.devices);
    add("defaultBrowser", record.defaultBrowser);
    add("browsers", record.browsers);
    return members.ok();
}

} // namespace platform
