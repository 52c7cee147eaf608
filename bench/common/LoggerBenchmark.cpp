#include <benchmark/benchmark.h>
#include <spdlog/async.h>
#include <spdlog/sinks/base_sink.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "common/logging/FileSink.h"
#include "common/logging/ILoggerSink.h"
#include "common/logging/Logger.h"

// Measures how long a log call takes while the log has a slow sink, compared with an asynchronous call of
// spdlog. Also measures the speed of the log file, and the memory after a million records.

using common::Logger;

namespace {

// Both queues have room for so many records, so no call waits and no record is dropped.
constexpr int burst = 8192;

// Whether the sinks are slow. After the measurement, the queues can empty quickly.
std::atomic<bool> isSlow = false;

void writeSlowly() {
    if (isSlow) std::this_thread::sleep_for(std::chrono::microseconds(100));
}

class SlowSink final : public common::ILoggerSink {
public:
    SlowSink() : ILoggerSink("slow") {}
    void write(const common::LogRecord&, int) override { writeSlowly(); }
};

class SlowSpdlogSink final : public spdlog::sinks::base_sink<std::mutex> {
    void sink_it_(const spdlog::details::log_msg&) override { writeSlowly(); }
    void flush_() override {}
};

void logWithSlowSink(benchmark::State& state) {
    Logger::init("Benchmark", common::ILogger::Level::Info);
    Logger::addSink(std::make_shared<SlowSink>(), true, false);
    Logger logger("Component");
    int number = 0;
    isSlow = true;
    for (auto _ : state) logger.info("request %d to %s took %d ms", ++number, "connection controller", 12);
    isSlow = false;
    Logger::shutdown();
}

void spdlogWithSlowSink(benchmark::State& state) {
    const auto pool = std::make_shared<spdlog::details::thread_pool>(burst, 1);
    const auto logger =
        std::make_shared<spdlog::async_logger>("Component", std::make_shared<SlowSpdlogSink>(), pool);
    int number = 0;
    isSlow = true;
    for (auto _ : state) logger->info("request {} to {} took {} ms", ++number, "connection controller", 12);
    isSlow = false;
}

void writeLogFile(benchmark::State& state) {
    const auto path = std::filesystem::temp_directory_path() / "LoggerBenchmark.log";
    {
        common::FileSink sink(path);
        common::LogRecord record;
        record.message = "request 1 to connection controller took 12 ms";
        for (auto _ : state) sink.write(record, 23);
        sink.flush();
    }
    state.SetItemsProcessed(state.iterations());
    std::filesystem::remove(path);
}

double residentMegabytes() {
    std::size_t size = 0;
    std::size_t resident = 0;
    std::ifstream("/proc/self/statm") >> size >> resident;
    return static_cast<double>(resident) * 4096 / 1e6;
}

// Half of the records are rate-limited and all different, which needs the largest table of repetitions. The
// first million fills the buffers. After that, the memory should not grow.
void logMillionRecords(benchmark::State& state) {
    const auto path = std::filesystem::temp_directory_path() / "LoggerBenchmark.log";
    Logger::init("Benchmark", common::ILogger::Level::Info);
    Logger::addSink(std::make_shared<common::FileSink>(path), true, true);
    Logger logger("Component");
    int number = 0;
    const auto logMillion = [&] {
        for (int i = 0; i < 500'000; ++i) {
            logger.info("request %d to %s took %d ms", ++number, "connection controller", 12);
            common::logWarningRateLimited(logger, std::chrono::minutes(1), "request %d is late", number);
        }
    };
    logMillion();
    Logger::flush();
    state.counters["first_MB"] = residentMegabytes();
    for (auto _ : state) logMillion();
    Logger::flush();
    state.counters["last_MB"] = residentMegabytes();
    Logger::shutdown();
    std::filesystem::remove(path);
}

double fastest(const std::vector<double>& times) {
    return *std::min_element(times.begin(), times.end());
}

void compare(benchmark::internal::Benchmark* benchmark) {
    benchmark->Iterations(burst)->Repetitions(50)->ReportAggregatesOnly()->UseRealTime();
    benchmark->ComputeStatistics("fastest", fastest);
}

BENCHMARK(logWithSlowSink)->Apply(compare);
BENCHMARK(spdlogWithSlowSink)->Apply(compare);
BENCHMARK(writeLogFile);
BENCHMARK(logMillionRecords)->Iterations(5)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
