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
    add("memoryUsage", record.memoryUsage);
    add("IPAddresses", record.IPAddresses);
    add("macAddresses", record.macAddresses);
    return members.ok();
}

} // namespace platform
