#include "system/PerformanceCounters.h"

#include <cmath>

#include "winerror.h"

namespace platform {

PerformanceQuery::PerformanceQuery(std::initializer_list<const wchar_t*> paths) {
    PdhOpenQueryW(nullptr, 0, &_query);
    for (const auto* const path : paths) {
        PDH_HCOUNTER counter = nullptr;
        PdhAddEnglishCounterW(_query, path, 0, &counter);
        _counters.push_back(counter);
    }
    collect();
}

PerformanceQuery::~PerformanceQuery() {
    PdhCloseQuery(_query);
}

double PerformanceQuery::value(std::size_t counter) const {
    PDH_FMT_COUNTERVALUE value{};
    if (_counters[counter]) PdhGetFormattedCounterValue(_counters[counter], PDH_FMT_DOUBLE, nullptr, &value);
    return value.doubleValue;
}

template <typename Use>
void PerformanceQuery::forEach(std::size_t counter, DWORD format, Use use) const {
    const auto handle = _counters[counter];
    DWORD size = 0;
    DWORD count = 0;
    if (!handle || PdhGetFormattedCounterArrayW(handle, format, &size, &count, nullptr) != PDH_MORE_DATA)
        return;
    std::vector<PDH_FMT_COUNTERVALUE_ITEM_W> items(size / sizeof(PDH_FMT_COUNTERVALUE_ITEM_W) + 1);
    if (PdhGetFormattedCounterArrayW(handle, format, &size, &count, items.data()) != ERROR_SUCCESS) return;
    for (std::size_t i = 0; i < count; ++i) use(i, items[i].szName, items[i].FmtValue);
}

namespace {

double rounded(double value) {
    return std::round(value * 10) / 10;
}

} // namespace

double WindowsProcessorUsage::currentUsage() {
    _query.collect();
    return _query.value(0) / 100;
}

WindowsProcessMetrics::WindowsProcessMetrics()
    : _start(std::async(std::launch::async, [this] {
          _query = std::make_unique<PerformanceQuery>(std::initializer_list<const wchar_t*>{
              L"\\Process(*)\\ID Process", L"\\Process(*)\\% Processor Time", L"\\Process(*)\\Working Set",
              L"\\Process(*)\\Virtual Bytes"});
      })) {}

std::vector<ProcessPerformanceInfo> WindowsProcessMetrics::sample() {
    _start.wait();
    _query->collect();
    std::vector<ProcessPerformanceInfo> processes;
    _query->forEach(0, PDH_FMT_LARGE, [&](std::size_t, const wchar_t* name, const auto& value) {
        auto& process = processes.emplace_back();
        process.name = name;
        process.pid = static_cast<std::uint32_t>(value.largeValue);
    });
    // Each counter has a list of its own.
    const auto fill = [&](std::size_t counter, DWORD format, auto set) {
        _query->forEach(counter, format, [&](std::size_t i, const wchar_t* name, const auto& value) {
            if (i < processes.size() && processes[i].name == name) set(processes[i], value);
        });
    };
    fill(1, PDH_FMT_DOUBLE,
         [](auto& process, const auto& value) { process.processorUsage = rounded(value.doubleValue); });
    fill(2, PDH_FMT_LARGE, [](auto& process, const auto& value) {
        process.physicalMemoryUsage = static_cast<std::uint64_t>(value.largeValue);
    });
    fill(3, PDH_FMT_LARGE, [](auto& process, const auto& value) {
        process.virtualMemoryUsage = static_cast<std::uint64_t>(value.largeValue);
    });
    return processes;
}

TrafficInfo WindowsNetworkUsage::sample() {
    _query.collect();
    TrafficInfo traffic;
    const auto add = [&](std::size_t counter, std::uint64_t& sum) {
        _query.forEach(counter, PDH_FMT_LARGE, [&](std::size_t, const wchar_t*, const auto& value) {
            sum += static_cast<std::uint64_t>(value.largeValue);
        });
    };
    add(0, traffic.bytesReceivedPerSecond);
    add(1, traffic.bytesSentPerSecond);
    return traffic;
}

} // namespace platform
