#include "system/CpuInfo.h"

#include <algorithm>

#if defined(__x86_64__) || defined(__i386__)
#include <cpuid.h>
#endif

#include "windows.h"

namespace {

std::vector<std::string> readFeatures() {
    unsigned a = 0, b = 0, c = 0, d = 0;
#if defined(__x86_64__) || defined(__i386__)
    __get_cpuid(1, &a, &b, &c, &d);
#endif
    const auto has = [](unsigned flags, int bit) { return (flags >> bit & 1) != 0; };
    const bool sse2 = has(d, 26), sse3 = sse2 && has(c, 0);
    const std::pair<const char*, bool> features[] = {{"MMX", has(d, 23)},
                                                     {"SSE 2", sse2},
                                                     {"SSE 3", sse3},
                                                     {"SSSE 3", sse3 && has(c, 9)},
                                                     {"SSE 4.1", sse3 && has(c, 19)},
                                                     {"SSE 4.2", sse3 && has(c, 20)},
                                                     {"AES-NI", sse2 && has(c, 25)},
                                                     {"CLMUL", sse2 && has(c, 1)}};
    std::vector<std::string> names;
    for (const auto& [name, isThere] : features) {
        if (isThere) names.emplace_back(name);
    }
    return names;
}

std::uint32_t countCores() {
    DWORD size = 0;
    GetLogicalProcessorInformation(nullptr, &size);
    std::vector<SYSTEM_LOGICAL_PROCESSOR_INFORMATION> records(size /
                                                              sizeof(SYSTEM_LOGICAL_PROCESSOR_INFORMATION));
    if (!GetLogicalProcessorInformation(records.data(), &size)) return 0;
    return static_cast<std::uint32_t>(std::count_if(records.begin(), records.end(), [](const auto& record) {
        return record.Relationship == RelationProcessorCore;
    }));
}

} // namespace

CpuInfo CpuInfo::detect() {
    SYSTEM_INFO system;
    GetNativeSystemInfo(&system);
    return {system.dwNumberOfProcessors, countCores(), readFeatures()};
}
