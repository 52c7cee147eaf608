#pragma once

#include <future>
#include <memory>
#include <vector>

#include "pdh.h"
#include "system/SystemParameters.h"

// How busy the computer is. Rates are averages since the last call. What can't be read is zero or absent. Any
// thread may call it, one call at a time.
namespace platform {

// A query of the system's performance counters. The first collection is done at its start.
class PerformanceQuery {
public:
    explicit PerformanceQuery(std::initializer_list<const wchar_t*> paths);
    ~PerformanceQuery();
    PerformanceQuery(const PerformanceQuery&) = delete;
    PerformanceQuery& operator=(const PerformanceQuery&) = delete;

    void collect() { PdhCollectQueryData(_query); }
    // The value of the counter at this place among the paths.
    double value(std::size_t counter) const;
    // Calls the function with each item's place, instance name and value.
    template <typename Use>
    void forEach(std::size_t counter, DWORD format, Use use) const;

private:
    PDH_HQUERY _query = nullptr;
    // Null where the system knows no such counter.
    std::vector<PDH_HCOUNTER> _counters;
};

class WindowsProcessorUsage {
public:
    // From 0 to 1, of all processors together.
    double currentUsage();

private:
    PerformanceQuery _query{L"\\Processor(_Total)\\% Processor Time"};
};

class WindowsProcessMetrics {
public:
    WindowsProcessMetrics();

    std::vector<ProcessPerformanceInfo> sample();

private:
    std::unique_ptr<PerformanceQuery> _query;
    // Makes the query at its first use: that reads every process, which would delay the client's start.
    std::future<void> _start;
};

class WindowsNetworkUsage {
public:
    TrafficInfo sample();

private:
    PerformanceQuery _query{L"\\Network Interface(*)\\Bytes Received/sec",
                            L"\\Network Interface(*)\\Bytes Sent/sec"};
};

} // namespace platform
