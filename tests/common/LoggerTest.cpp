#include "common/logging/Logger.h"

#include <algorithm>
#include <atomic>
#include <catch2/catch.hpp>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include <boost/assert.hpp>

#include "common/logging/ILoggerSink.h"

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

// Static objects log while the process exits; a crash there fails whatever test has run.
struct LogsAtExit {
    ~LogsAtExit() { Logger("exit").info("static objects go"); }
} logsAtExit;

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

TEST_CASE("the lower of the sink's level and the process's decides") {
    using Level = ILogger::Level;
    struct Case {
        Level process;
        std::optional<Level> sink;
        Messages expected;
    };
    const auto [process, sinkLevel, expected] = GENERATE(values<Case>({
        {Level::Info, std::nullopt, {"info", "error"}},
        {Level::Info, Level::Error, {"info", "error"}},
        {Level::Info, Level::Trace, {"trace", "info", "error"}},
        {Level::Error, std::nullopt, {"error"}},
        {Level::None, std::nullopt, {}},
    }));
    Logging logging(process);
    logging.sink->level = sinkLevel;
    logging.logger.trace("trace");
    logging.logger.info("info");
    logging.logger.error("error");
    Logger::flush();
    CHECK(logging.sink->messages() == expected);
}

TEST_CASE("a sink that replays starts with the first hundred records above Trace") {
    Logging logging(ILogger::Level::Trace);
    for (int i = 0; i < 101; ++i) {
        logging.logger.trace("step %d", i);
        logging.logger.info("%d", i);
    }
    Logger::flush();

    const auto late = std::make_shared<MemorySink>("late");
    Logger::addSink(late, true, true);
    logging.logger.info("live");
    Logger::flush();

    const auto messages = late->messages();
    REQUIRE(messages.size() == 101);
    CHECK(messages.front() == "0");
    CHECK(messages[99] == "99");
    CHECK(messages.back() == "live");
}

TEST_CASE("a sink takes the place of its namesake") {
    Logging logging;
    const auto successor = std::make_shared<MemorySink>();
    Logger::addSink(successor, true, false);
    logging.logger.setSessionId("session");
    logging.logger.info("after");
    Logger::flush();
    CHECK(logging.sink->messages().empty());
    CHECK(successor->messages() == Messages{"after"});
    CHECK(successor->added == 1);
    CHECK(successor->sessionId == "session");
}

TEST_CASE("a rate-limited message comes once in its interval") {
    Logging logging;
    for (int i = 0; i < 3; ++i) common::logErrorRateLimited(logging.logger, 1h, "disk full");
    common::logWarningRateLimited(logging.logger, 1h, "disk slow");
    common::logWarningRateLimited(logging.logger, 1ms, "again");
    std::this_thread::sleep_for(5ms);
    common::logWarningRateLimited(logging.logger, 1ms, "again");
    Logger::flush();
    CHECK(logging.sink->messages() == Messages{"disk full", "disk slow", "again", "again"});
}

TEST_CASE("shutdown delivers what is queued and lets the sinks go") {
    Logging logging;
    logging.logger.info("last words");
    Logger::shutdown();
    CHECK(logging.sink->messages() == Messages{"last words"});
    CHECK(logging.sink->shutdowns == 1);

    logging.logger.info("too late");
    Logger::shutdown();
    CHECK(logging.sink->messages().size() == 1);
    CHECK(logging.sink->shutdowns == 1);
}

TEST_CASE("short-lived loggers lose nothing, and a sink may use them") {
    struct TalkativeSink : MemorySink {
        void write(const common::LogRecord& record, int width) override {
            MemorySink::write(record, width);
            if (record.facility != "sink") Logger("sink").info("seen " + record.message);
        }
        void onAdded() override { Logger("sink").info(std::string("added")); }
    };
    Logger::init("Tests", ILogger::Level::Info);
    const auto sink = std::make_shared<TalkativeSink>();
    Logger::addSink(sink, true, false);

    // Each is the process's only logger and waits for its records when it goes.
    Logger("first").info(std::string("one"));
    const auto delivered = sink->messages();
    CHECK(std::count(delivered.begin(), delivered.end(), "one") == 1);
    Logger("second").info(std::string("two"));
    Logger::flush();
    Logger::shutdown();
    const auto messages = sink->messages();
    for (const auto* expected : {"added", "one", "seen one", "two", "seen two"}) {
        CHECK(std::count(messages.begin(), messages.end(), expected) == 1);
    }
}

TEST_CASE("threads log side by side, each in its order") {
    constexpr int perThread = 2000;
    Logger::init("Tests", ILogger::Level::Info);
    const auto sink = std::make_shared<MemorySink>();
    Logger::addSink(sink, true, false);
    std::vector<std::thread> threads;
    for (const auto* name : {"a", "b", "c", "d"}) {
        threads.emplace_back([name] {
            for (int i = 0; i < perThread; ++i) Logger(name).info("%d", i);
        });
    }
    for (auto& thread : threads) thread.join();
    Logger::shutdown();

    std::map<std::string, int> next;
    for (const auto& record : sink->records())
        CHECK(record.message == std::to_string(next[record.facility]++));
    CHECK(next ==
          std::map<std::string, int>{{"a", perThread}, {"b", perThread}, {"c", perThread}, {"d", perThread}});
}

TEST_CASE("a sink that stands still delays no log call and costs a bounded queue") {
    struct StuckSink : MemorySink {
        void write(const common::LogRecord& record, int width) override {
            MemorySink::write(record, width);
            const std::lock_guard wait(gate);
        }
        std::mutex gate;
    };
    Logger::init("Tests", ILogger::Level::Info);
    const auto sink = std::make_shared<StuckSink>();
    Logger::addSink(sink, true, false);
    Logger logger("Component");
    {
        const std::lock_guard closed(sink->gate);
        logger.info(std::string("stuck"));
        REQUIRE(sink->waitFor(1));
        // 160 MB, all accepted while the sink holds the first record.
        const std::string message(16'000, 'x');
        for (int i = 0; i < 10'000; ++i) logger.info(message);
        logger.log(ILogger::Level::Info, "Component", "telemetry", {"tag", {}});
        CHECK(sink->records().size() == 1);
    }
    Logger::shutdown();

    const auto messages = sink->messages();
    CHECK(messages.size() > 500);
    CHECK(messages.size() < 2'500);
    // Telemetry still found room, and the log says what it lacks.
    CHECK(messages[messages.size() - 2] == "telemetry");
    CHECK(messages.back() ==
          std::to_string(10'003 - messages.size()) + " records were lost: the log can't keep up");
}

TEST_CASE("a failed assertion is a line in the log, and the program goes on") {
    Logging logging;
    const int size = 3;
    BOOST_ASSERT_MSG(size > 5, "size check");
    BOOST_ASSERT(size > 6);
    Logger::flush();

    const auto records = logging.sink->records();
    REQUIRE(records.size() == 2);
    CHECK(records[0].facility == "assert");
    CHECK(records[0].level == ILogger::Level::Error);
    CHECK_THAT(records[0].message,
               Catch::Contains("LoggerTest.cpp:") &&
                   Catch::Contains(" Assertion failed:(size > 5) with message: \"size check\""
                                   " in function "));
    CHECK_THAT(records[1].message, Catch::Contains("(size > 6) with message: \"\" in function "));
}
