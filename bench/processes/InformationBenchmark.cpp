// Measures the cost of the information about the computer that a technician sees, compared with bare reading.
// Other load on the computer changes the times, so compare within one run.

#include <dirent.h>
#include <fcntl.h>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <future>
#include <list>
#include <string>
#include <thread>

#include "Crowd.h"
#include "ProcessFigures.h"
#include "session/MessageComposer.h"
#include "support/Activity.h"
#include "support/Browser.h"
#include "support/SupportSession.h"
#include "system/PerformanceCounters.h"
#include "system/RegistryReaders.h"
#include "system/SystemInformation.h"
#include "windows.h"

using namespace std::chrono_literals;
using namespace solvane::service::messagecomposer;
using Clock = std::chrono::steady_clock;

namespace {

// A reading after a shorter time would return the last values.
constexpr auto shortestPeriod = 110ms;

double milliseconds(Clock::duration time) {
    return std::chrono::duration<double, std::milli>(time).count();
}

// Processor time of this thread, in milliseconds.
template <typename Work>
double costOf(Work work) {
    const auto now = [] {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
    };
    const auto start = now();
    work();
    return now() - start;
}

// The messages that the main process sends each second.
struct LiveValues {
    std::size_t collect() {
        platform::SystemParameters memory;
        memory.memoryUsage = information.collectMemoryUsage();
        return ComposeSystemInformation(ProcessorUsage{processor.currentUsage() * 100}).size() +
               ComposeSystemInformation(PerformanceInfos{processes.sample()}).size() +
               ComposeSystemInformation(network.sample()).size() + ComposeSystemInformation(memory).size();
    }

    SystemInformation information;
    platform::WindowsProcessorUsage processor;
    platform::WindowsProcessMetrics processes;
    platform::WindowsNetworkUsage network;
};

void readAllProcesses() {
    DIR* const folder = opendir("/proc");
    char text[1024];
    while (const auto* const entry = readdir(folder)) {
        if (entry->d_name[0] < '0' || entry->d_name[0] > '9') continue;
        for (const auto* name : {"/stat", "/statm"}) {
            const int file = openat(dirfd(folder), (entry->d_name + std::string(name)).c_str(), O_RDONLY);
            if (file < 0) continue;
            benchmark::DoNotOptimize(read(file, text, sizeof(text)));
            close(file);
        }
    }
    closedir(folder);
}

void liveValues(benchmark::State& state) {
    const TestMachine machine;
    const Crowd crowd(1000);
    LiveValues values;
    double whole = 0, bare = 0;
    for (auto _ : state) {
        std::this_thread::sleep_for(shortestPeriod);
        whole += costOf([&] { benchmark::DoNotOptimize(values.collect()); });
        bare += costOf(readAllProcesses);
    }
    state.counters["ms"] = whole / static_cast<double>(state.iterations());
    state.counters["bare ms"] = bare / static_cast<double>(state.iterations());
    state.counters["times bare"] = whole / bare;
}
BENCHMARK(liveValues)->Iterations(30)->Unit(benchmark::kMillisecond);

// Uses 50 objects at once, since each one has to pause between two readings.
void tenThousandSets(benchmark::State& state) {
    const TestMachine machine;
    std::list<LiveValues> services(50);
    const auto collect = [&](int rounds) {
        for (int round = 0; round < rounds; ++round) {
            std::this_thread::sleep_for(shortestPeriod);
            for (auto& service : services) benchmark::DoNotOptimize(service.collect());
        }
    };
    for (auto _ : state) {
        collect(10);
        const auto before = belongingsOf();
        collect(200);
        const auto after = belongingsOf();
        state.counters["MB more"] = after.megabytes - before.megabytes;
        state.counters["files more"] = after.files - before.files;
    }
}
BENCHMARK(tenThousandSets)->Iterations(1)->Unit(benchmark::kSecond);

// Compares the description of the computer with the system's own tools. Meanwhile the main thread reads a
// value again and again, and reports the longest time.
void description(benchmark::State& state) {
    const TestMachine machine;
    const SystemInformation information;
    const auto measure = [&](auto work, double& longest) {
        auto worker = std::async(std::launch::async, [&] {
            const auto start = Clock::now();
            work();
            return milliseconds(Clock::now() - start);
        });
        while (worker.wait_for(1ms) != std::future_status::ready) {
            const auto start = Clock::now();
            benchmark::DoNotOptimize(information.getSystemModel());
            longest = std::max(longest, milliseconds(Clock::now() - start));
        }
        return worker.get();
    };
    const auto describe = [&] {
        benchmark::DoNotOptimize(ComposeSystemInformation(information.collectSystemParameters()).size());
    };
    const auto askTools = [&] {
        if (std::system("(ps -e -o pid,comm,rss; df; lspci; dpkg-query -W) > /dev/null 2>&1") != 0)
            state.SkipWithError("a tool has failed");
    };
    double whole = 0, bare = 0, longest = 0, bareLongest = 0;
    information.getSystemModel();
    // The first description also writes the sizes of the installed programs to the registry.
    state.counters["first ms"] = measure(describe, longest);
    for (auto _ : state) {
        whole += measure(describe, longest);
        bare += measure(askTools, bareLongest);
    }
    const auto rounds = static_cast<double>(state.iterations());
    state.counters["ms"] = whole / rounds;
    state.counters["ms of the tools"] = bare / rounds;
    state.counters["longest wait ms"] = longest;
    state.counters["bare longest wait ms"] = bareLongest;
}
BENCHMARK(description)->Iterations(20)->Unit(benchmark::kMillisecond);

// The wake-ups of all the client's processes in a second: before, while and after a technician watches the
// values.
void nobodyLooks(benchmark::State& state) {
    const SupportSession session;
    session.isListedAs("arrived");
    session.technician("pick-up 1");
    const auto wakeUps = [] { return watchActivity(15s).total().wakeUps; };
    for (auto _ : state) {
        std::this_thread::sleep_for(20s);
        state.counters["before"] = wakeUps();
        session.technician("command 1 StartSystemInfoPolling {}");
        std::this_thread::sleep_for(5s);
        state.counters["looking"] = wakeUps();
        session.technician("command 1 StopSystemInfoPolling {}");
        std::this_thread::sleep_for(5s);
        state.counters["afterwards"] = wakeUps();
    }
}
BENCHMARK(nobodyLooks)->Iterations(1)->Unit(benchmark::kSecond);

// The time that the page needs to show new values of 1,000 processes.
void page(benchmark::State& state) {
    const SupportSession session;
    session.isListedAs("arrived");
    session.technician("pick-up 1");
    const Browser browser(1400, 1000);
    browser.open(session.backend.pageUrl());
    browser.click("[role=tab]", "Computer");
    browser.waitFor("document.querySelector('.processes td')");
    session.technician("hold 1");
    browser.waitFor(R"((window.times = undefined, import('/page/information.js').then(async ({show}) => {
        const list = document.querySelector('.processes'), times = {script: [], layout: [], parse: []};
        for (let round = 0; round < 30; ++round) {
            const json = JSON.stringify({data: {$: 'PerformanceInfos', performanceInfo: Array.from({length: 1000}, (_, i) => (
                {name: `process-${i % 100}`, pid: 100000 + i, processorUsage: Math.round(Math.random() * 1000) / 10,
                physicalMemoryUsage: Math.floor(Math.random() * 1e9), virtualMemoryUsage: 5e9}))}});
            const measure = (kind, work) => {
                const start = performance.now();
                work();
                times[kind].push(performance.now() - start);
            };
            measure('parse', () => JSON.parse(json));
            measure('script', () => show(json));
            measure('layout', () => list.getBoundingClientRect());
            await new Promise(requestAnimationFrame);
        }
        window.times = times;
    }), true))");
    for (auto _ : state) {
        // The first values create the rows of the table.
        for (const std::string kind : {"script", "layout", "parse"}) {
            const auto number = [&](const std::string& expression) {
                return std::stod(browser.waitFor("`${" + expression + "}`").substr(1));
            };
            state.counters[kind + " ms"] = number("times." + kind + ".slice(1).sort((a, b) => a - b)[14]");
            state.counters["first " + kind + " ms"] = number("times." + kind + "[0]");
        }
    }
}
BENCHMARK(page)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
