#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "system/SystemParameters.h"

// How a computer is doing, for a technician who has no session with it. The agent does not collect this yet.
namespace solvane::unattended::vdkcommands {

// The user's account in the domain. Empty if the computer is in none.
struct AccountInfo {
    std::wstring accountName;
    std::wstring domainName;
};

// In percent.
struct ProcessorUsage {
    double cpuUsageTotal = 0;
    double cpuUsageIdle = 0;
    double cpuUsageSystem = 0;
    double cpuUsageUser = 0;
};
struct PowerStatus {
    std::string acLineStatus;
    bool hasSystemBattery = false;
    std::uint8_t batteryLifePercent = 0;
    std::string batteryLifetime;
    std::string batteryFullLifetime;
    std::string batterySaver;
};
struct EventLogEntry {
    std::string timestamp;
    std::uint32_t pid = 0;
    std::string type;
    std::wstring source;
    std::vector<std::string> description;
};
struct EventView {
    std::vector<EventLogEntry> eventLogs;
};

struct QuickView {
    platform::TrafficInfo trafficInfo;
    std::vector<platform::ProcessPerformanceInfo> performanceInfo;
    ProcessorUsage processorUsage;
    AccountInfo accountInfo;
    PowerStatus powerStatus;
    EventView eventView;
    platform::OperatingEnvironment operatingEnvironment;
    platform::MemoryUsage memoryUsage;
    std::vector<platform::LogicalDrive> logicalDrives;
    std::vector<platform::ProcessInfo> processes;
};
struct QuickViewHistory {
    ProcessorUsage processorUsage;
    platform::MemoryUsage memoryUsage;
    platform::TrafficInfo trafficInfo;
    PowerStatus powerStatus;
    std::vector<platform::LogicalDrive> logicalDrives;
};

// Empty if a number is not finite.
std::string toJson(const QuickView& view);
std::string toJson(const QuickViewHistory& history);

} // namespace solvane::unattended::vdkcommands
