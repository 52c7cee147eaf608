#include <net/if.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <limits>
#include <list>
#include <map>
#include <string>
#include <thread>
#include <vector>

#include "pdh.h"
#include "platform/system/HostProcesses.h"
#include "text/Text.h"
#include "winerror.h"

namespace {

using Clock = std::chrono::steady_clock;

// The kernel counts processor time in hundredths of a second. Readings at shorter intervals would give wrong
// rates.
constexpr auto shortestPeriod = std::chrono::milliseconds(100);

struct Instance {
    // Increases along the list, and is never used again, unlike process ids.
    std::uint64_t identity;
    std::wstring name;
    std::uint64_t values[4];
};
using Instances = std::vector<Instance>;

// -- Processor

// The ticks of all processors: busy ones, and those of the system. Waiting for a disk counts as idle.
Instances readProcessor() {
    std::ifstream file("/proc/stat");
    std::string name;
    std::uint64_t user = 0, nice = 0, system = 0, idle = 0, disk = 0, interrupts = 0, soft = 0, stolen = 0;
    file >> name >> user >> nice >> system >> idle >> disk >> interrupts >> soft >> stolen;
    const auto privileged = system + interrupts + soft;
    return {{0, L"_Total", {user + nice + privileged + stolen, privileged}}};
}

// -- Processes

Instances readProcesses() {
    Instances instances;
    for (const auto& process : platform::hostProcesses()) {
        instances.push_back({std::uint64_t{process.id} << 40 | process.startTime,
                             text::toWide(process.name),
                             {process.id, process.processorTime, process.workingSet, process.addressSpace}});
    }
    return instances;
}

// -- Network

// The traffic with other computers. With a bridge, a packet passes several adapters, so only hardware
// adapters count. A container may have none.
Instances readAdapters() {
    Instances devices, others;
    std::ifstream file("/proc/net/dev");
    for (std::string line; std::getline(file, line);) {
        const auto colon = line.find(':');
        if (colon == std::string::npos) continue;
        const auto start = line.find_first_not_of(' ');
        const auto name = line.substr(start, colon - start);
        if (name == "lo") continue;
        char* next = line.data() + colon + 1;
        std::uint64_t fields[9];
        for (auto& field : fields) field = std::strtoull(next, &next, 10);

        const auto folder = std::filesystem::path("/sys/class/net") / name;
        std::error_code ignored;
        const auto has = [&](const char* part) { return std::filesystem::exists(folder / part, ignored); };
        const bool isDevice = has("device");
        // A bridge, or one of its members.
        if (!isDevice && (has("bridge") || has("master"))) continue;
        (isDevice ? devices : others)
            .push_back({if_nametoindex(name.c_str()), text::toWide(name), {fields[0], fields[8]}});
    }
    return devices.empty() ? others : devices;
}

// -- Counters

struct Kind {
    LPCWSTR path;
    Instances (*read)();
    int value;
    // The factor for a change of the value in a second. 0 when the value itself counts.
    double rate;
    // The two clocks differ a little, so a rate could be slightly too high.
    double highest = std::numeric_limits<double>::max();
};

const Kind* findKind(std::wstring_view path) {
    static const double tick = 100.0 / static_cast<double>(sysconf(_SC_CLK_TCK));
    static const double sharedTick = tick / std::max(1u, std::thread::hardware_concurrency());
    static const Kind kinds[] = {
        {L"\\Processor(_Total)\\% Processor Time", readProcessor, 0, sharedTick, 100},
        {L"\\Processor(_Total)\\% Privileged Time", readProcessor, 1, sharedTick, 100},
        {L"\\Processor Information(_Total)\\% Processor Utility", readProcessor, 0, sharedTick, 100},
        {L"\\Processor Information(_Total)\\% Privileged Utility", readProcessor, 1, sharedTick, 100},
        {L"\\Process(*)\\ID Process", readProcesses, 0, 0},
        {L"\\Process(*)\\% Processor Time", readProcesses, 1, tick},
        {L"\\Process(*)\\Working Set", readProcesses, 2, 0},
        {L"\\Process(*)\\Virtual Bytes", readProcesses, 3, 0},
        {L"\\Network Interface(*)\\Bytes Received/sec", readAdapters, 0, 1},
        {L"\\Network Interface(*)\\Bytes Sent/sec", readAdapters, 1, 1},
    };
    const auto* const found =
        std::find_if(std::begin(kinds), std::end(kinds), [&](const Kind& kind) { return path == kind.path; });
    return found == std::end(kinds) ? nullptr : found;
}

// The last two readings of one object.
struct Readings {
    Instances before, now;
    Clock::time_point timeBefore, time;

    void update(Instances (*read)()) {
        const auto start = Clock::now();
        if (!now.empty() && start - time < shortestPeriod) return;
        before = std::move(now);
        timeBefore = time;
        now = read();
        time = start;
        std::sort(now.begin(), now.end(),
                  [](const auto& one, const auto& other) { return one.identity < other.identity; });
    }
};

struct Counter {
    const Kind& kind;
    const Readings& readings;

    // In the order of the instances. A new instance has no rate yet.
    std::vector<double> values() const {
        std::vector<double> values;
        values.reserve(readings.now.size());
        const std::chrono::duration<double> period = readings.time - readings.timeBefore;
        auto before = readings.before.begin();
        for (const auto& instance : readings.now) {
            const auto value = instance.values[kind.value];
            if (kind.rate == 0) {
                values.push_back(static_cast<double>(value));
                continue;
            }
            while (before != readings.before.end() && before->identity < instance.identity) ++before;
            const bool isKnown = before != readings.before.end() && before->identity == instance.identity;
            const auto last = isKnown ? before->values[kind.value] : value;
            // After a reset, an adapter counts from 0 again.
            const auto steps = value > last ? static_cast<double>(value - last) : 0;
            values.push_back(std::min(steps * kind.rate / period.count(), kind.highest));
        }
        return values;
    }
};

struct Query {
    std::map<Instances (*)(), Readings> readings;
    // A list, since handles are the addresses of its elements.
    std::list<Counter> counters;
};

PDH_FMT_COUNTERVALUE format(double value, DWORD format) {
    PDH_FMT_COUNTERVALUE formatted{};
    if (format == PDH_FMT_DOUBLE) {
        formatted.doubleValue = value;
    } else {
        formatted.largeValue = static_cast<std::int64_t>(value);
    }
    return formatted;
}

} // namespace

PDH_STATUS PdhOpenQueryW(LPCWSTR, std::uintptr_t, PDH_HQUERY* query) {
    *query = new Query;
    return ERROR_SUCCESS;
}

PDH_STATUS PdhCloseQuery(PDH_HQUERY query) {
    delete static_cast<Query*>(query);
    return ERROR_SUCCESS;
}

PDH_STATUS PdhAddEnglishCounterW(PDH_HQUERY handle, LPCWSTR path, std::uintptr_t, PDH_HCOUNTER* counter) {
    const auto* const kind = findKind(path);
    if (!kind) return PDH_CSTATUS_NO_COUNTER;
    auto& query = *static_cast<Query*>(handle);
    *counter = &query.counters.emplace_back(Counter{*kind, query.readings[kind->read]});
    return ERROR_SUCCESS;
}

PDH_STATUS PdhCollectQueryData(PDH_HQUERY query) {
    for (auto& [read, readings] : static_cast<Query*>(query)->readings) readings.update(read);
    return ERROR_SUCCESS;
}

PDH_STATUS PdhGetFormattedCounterValue(PDH_HCOUNTER counter, DWORD type, DWORD*,
                                       PDH_FMT_COUNTERVALUE* value) {
    const auto values = static_cast<const Counter*>(counter)->values();
    *value = format(values.empty() ? 0 : values.front(), type);
    return ERROR_SUCCESS;
}

PDH_STATUS PdhGetFormattedCounterArrayW(PDH_HCOUNTER handle, DWORD type, DWORD* size, DWORD* count,
                                        PDH_FMT_COUNTERVALUE_ITEM_W* items) {
    const auto& counter = *static_cast<const Counter*>(handle);
    const auto& instances = counter.readings.now;
    // The items come first, then their names.
    std::size_t needed = instances.size() * sizeof(*items);
    for (const auto& instance : instances) needed += (instance.name.size() + 1) * sizeof(WCHAR);
    if (!items || *size < needed) {
        *size = static_cast<DWORD>(needed);
        return PDH_MORE_DATA;
    }
    const auto values = counter.values();
    auto* name = reinterpret_cast<LPWSTR>(items + instances.size());
    for (std::size_t i = 0; i < instances.size(); ++i) {
        items[i] = {name, format(values[i], type)};
        name += instances[i].name.copy(name, instances[i].name.size());
        *name++ = L'\0';
    }
    *count = static_cast<DWORD>(instances.size());
    return ERROR_SUCCESS;
}
