#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "text/json/Json.h"

// What the client tells of the computer. Sizes are in bytes; what can't be read is empty or zero.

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

// Any part may be absent, and is then not told.
struct SystemParameters {
    std::optional<OperatingEnvironment> operatingEnvironment;
    std::optional<MemoryUsage> memoryUsage;
    std::optional<std::vector<std::string>> IPAddresses;
    std::optional<std::vector<NetworkAdapterInfo>> macAddresses;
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
bool toJsonValue(const ProcessPerformanceInfo& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);
bool toJsonValue(const TrafficInfo& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);

} // namespace platform
