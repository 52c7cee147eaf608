#include "common/Logger.h"

#include <atomic>
#include <catch2/catch.hpp>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include <boost/assert.hpp>

#include "common/ILoggerSink.h"

using namespace std::chrono_literals;
using common::ILogger;
using common::Logger;

namespace {

class MemorySink : public common::ILoggerSink {
public:
    explicit MemorySink(std::string name = "memory") : ILoggerSink(std::move(name)) {}

    void write(const common::LogRecord& record, int) override {
        const std::lock_guard lock(_mutex);
        _records.push_back(record);
        _written.notify_all();
    }
    void onAdded() override { ++added; }
    void shutdown() override { ++shutdowns; }

    std::vector<common::LogRecord> records() const {
        const std::lock_guard lock(_mutex);
        return _records;
    }
    std::vector<std::string> messages() const {
        std::vector<std::string> result;
        for (const auto& record : records()) result.push_back(record.message);
        return result;
    }
    bool waitFor(std::size_t count) {
        std::unique_lock lock(_mutex);
        return _written.wait_for(lock, 20s, [&] { return _records.size() >= count; });
    }

    std::atomic<int> added = 0;
    std::atomic<int> shutdowns = 0;

private:
    mutable std::mutex _mutex;
    std::condition_variable _written;
    std::vector<common::LogRecord> _records;
};

// Logging as a process has it, from its start to its end.
class Logging {
public:
    explicit Logging(ILogger::Level level = ILogger::Level::Info) {
        Logger::init("Tests", level);
        Logger::addSink(sink, true, false);
    }
    ~Logging() { Logger::shutdown(); }

    const std::shared_ptr<MemorySink> sink = std::make_shared<MemorySink>();
    Logger logger{"Component"};
};

using Messages = std::vector<std::string>;

} // namespace

TEST_CASE("a record tells who logged it, and reaches the sink by itself") {
    Logging logging;
    logging.logger.setSubName("Part");
    logging.logger.warning("%d of %s", 3, "four");
    std::thread([&] { logging.logger.info(std::string("100%")); }).join();

    REQUIRE(logging.sink->waitFor(2));
    const auto records = logging.sink->records();
    CHECK(records[0].message == "3 of four");
    CHECK(records[0].facility == "Component:Part");
    CHECK(records[0].app == "Tests");
    CHECK(records[0].level == ILogger::Level::Warning);
    CHECK(records[0].isMainThread);
    CHECK(records[1].message == "100%");
    CHECK_FALSE(records[1].isMainThread);
    CHECK(records[1].threadId != records[0].threadId);
}
