#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What the processor tells of itself.
struct CpuInfo {
    static CpuInfo detect();

    std::uint32_t logicalProcessorCount = 0;
    // 0 when the system doesn't know.
    std::uint32_t coreCount = 0;
    // "MMX", "SSE 2", ...
    std::vector<std::string> features;
};
