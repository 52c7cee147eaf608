#pragma once

#include <memory>

#include "common/logging/Logger.h"
#include "common/tasks/ITaskQueue.h"
#include "system/PerformanceCounters.h"
#include "system/SystemInformation.h"

namespace common {

// The base of the classes that describe the computer.
class SystemInfoBase {
public:
    explicit SystemInfoBase(std::unique_ptr<ITaskQueue> taskQueue) : _taskQueue(std::move(taskQueue)) {}
    virtual ~SystemInfoBase() = default;

protected:
    static constexpr std::int64_t periodMs = 1000;

    const std::unique_ptr<ITaskQueue> _taskQueue;
    Logger _logger{"SystemInfo"};
    SystemInformation _information;
    platform::WindowsProcessorUsage _processor;
    platform::WindowsProcessMetrics _processes;
    platform::WindowsNetworkUsage _network;
};

} // namespace common
