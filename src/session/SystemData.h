#pragma once

#include <variant>
#include <vector>

#include "system/SystemParameters.h"

namespace solvane::service::messagecomposer {

struct ProcessorUsage {
    double usage = 0; // in percent
};
struct PerformanceInfos {
    std::vector<platform::ProcessPerformanceInfo> performanceInfo;
};

bool toJsonValue(const ProcessorUsage& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);
bool toJsonValue(const PerformanceInfos& record, persistence::JsonValue& target,
                 persistence::JsonAllocator& allocator);

} // namespace solvane::service::messagecomposer

namespace platform {

// One report about the computer. The service tells them apart by the names of these types.
using SystemData =
    std::variant<solvane::service::messagecomposer::ProcessorUsage,
                 solvane::service::messagecomposer::PerformanceInfos, SystemParameters, TrafficInfo>;

} // namespace platform
