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

// A report about the computer. The servers know the kind by the name of the type.
using SystemData =
    std::variant<solvane::service::messagecomposer::ProcessorUsage,
                 solvane::service::messagecomposer::PerformanceInfos, SystemParameters, TrafficInfo>;

} // namespace platform
