#include "common/logging/LogRecord.h"

#include <catch2/catch.hpp>
#include <cstdlib>
#include <ctime>
#include <limits>

#include "common/logging/LogEvent.h"

using common::ILogger;
using common::LogRecord;
using common::metrics::Metric;

namespace {

// 6 May 2024, 12:03:07.045 UTC, in a place two hours east of Greenwich.
LogRecord sample() {
    setenv("TZ", "EET-2", 1);
    tzset();
    LogRecord record;
    record.epochMillis = 1714996987045;
    record.processId = "4312";
    record.threadId = "6700";
    record.app = "UI";
    record.facility = "IpcController";
    record.level = ILogger::Level::Warning;
    record.message = "text";
    return record;
}

} // namespace

TEST_CASE("a line has its columns where readers of log files expect them") {
    auto record = sample();
    CHECK(record.toLine(23) ==
          "[ 2024-05-06 14:03:07.045 ][ 4312 ][   0x00001A2C   ][ Warning ][     UI    ]"
          "[      IpcController      ] - text");

    record.isMainThread = true;
    record.level = ILogger::Level::Info;
    record.epochMillis -= 38;
    record.app = "TenLetters";
    record.facility = "even";
    CHECK(record.toLine(23) ==
          "[ 2024-05-06 14:03:07.007 ][ 4312 ][        Main        ][ Info    ][ TenLetters ]"
          "[           even          ] - text");
}

TEST_CASE("a metric reads as text") {
    CHECK(Metric("t3", {}).toString() == "tag=t3");
    CHECK(Metric("t2", {{"b", 12}, {"a", std::string("x")}, {"c", 0.1234567}, {"d", 1e20F}}).toString() ==
          R"(tag=t2, a="x", b="12", c="0.123457", d="1e+20")");
}

TEST_CASE("a log event is one flat JSON object") {
    auto record = sample();
    record.message = R"(login {"sensitive":"abc"} at C:\Temp)";
    CHECK(common::LogEvent(record, "s1").toJsonText() ==
          R"({"time":"2024-05-06T14:03:07.045Z","processId":"4312","threadId":"6700","level":"Warning",)"
          R"("app":"UI","facility":"IpcController","message":"login ***} at C:Temp","sessionId":"s1"})");

    record.metric =
        Metric("t1", {{"u", std::string("abc")}, {"n", 0}, {"x", 0.5F}, {"big", std::uint64_t(-1)}});
    record.message = record.metric.toString();
    CHECK_THAT(
        common::LogEvent(record, "").toJsonText().value(),
        Catch::EndsWith(R"("sessionId":"","tag":"t1","big":18446744073709551615,"n":0,"u":"abc","x":0.5})"));

    record.metric.values["x"] = std::numeric_limits<double>::infinity();
    CHECK_FALSE(common::LogEvent(record, "").toJsonText());
}
