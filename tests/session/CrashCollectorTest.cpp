#include "session/CrashCollector.h"

#include <catch2/catch.hpp>
#include <fstream>

#include "common/Folders.h"
#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "support/LogLines.h"
#include "system/CrashHandler.h"

using solvane::service::CrashCollector;

namespace {

const auto reports = crashReportsOf("UnattendedUi") / "reports";

void crash(const std::string& name) {
    std::filesystem::create_directories(reports / "a-folder-is-no-report");
    std::ofstream(reports / name) << "report";
}

std::string countOf(common::IParams& params, bool isNewProcess) {
    const LogLines log;
    CrashCollector collector(params);
    if (isNewProcess) collector.loadCrashCount();
    collector.sendCrashCount();
    const auto found = log.find("tag=health-session-quit-crash-count");
    REQUIRE(found.size() == 1);
    const auto start = found.front().find("UnattendedUiCrashCount=");
    return found.front().substr(start, found.front().find(',', start) - start);
}

} // namespace

TEST_CASE(
    "A session inside the agent reports the crashes since its start, also after a restart of the agent") {
    std::filesystem::remove_all(reports);
    common::ComputerParams params;
    params.setValue(param::SessionType, "Unattended");
    crash("old");
    CrashCollector(params).storeCrashCount();
    CHECK(params.getValue(param::CrashCount).find("UnattendedUi:1-") != std::string::npos);
    crash("new");
    crash("newer");
    CHECK(countOf(params, true) == "UnattendedUiCrashCount=\"2\"");
    CHECK(countOf(params, false) == "UnattendedUiCrashCount=\"3\"");

    // The old report has gone with its folder.
    std::filesystem::remove_all(reports);
    CHECK(countOf(params, true) == "UnattendedUiCrashCount=\"-1\"");
    // What can't be read is no baseline.
    crash("one");
    const std::string others =
        "LoggerProcess:0-UiApplication:0-ProcessChecker:0-Unattended:0-CustomerAttendedApp:0-";
    for (const char* stored : {"UnattendedUi:many-", "UnattendedUi:5", "UnattendedUi-", ""}) {
        params.setValue(param::CrashCount, others + stored);
        CHECK(countOf(params, true) == "UnattendedUiCrashCount=\"1\"");
    }
    std::filesystem::remove_all(reports.parent_path());
}
