#pragma once

#include <filesystem>
#include <map>
#include <string>

namespace common {
class IParams;
}

// From now on a crash of this process leaves a report, which also goes to the monitoring server. A handler
// process sees to it as long as this one lives. Failures are logged; the process then goes on without
// reports.
//
// `applicationName` names the database, see below. Attachments are files by name, read at the time of the
// crash; secrets in JSON files are masked.
void SetupCrashHandler(const common::IParams& parameters, const std::string& applicationName,
                       const std::map<std::string, std::string>& attachments = {});

// "Service" gives "ServiceCrashReportDB", among what the service keeps. Those of the windows are for their
// user alone: a report can hold what they have typed.
std::filesystem::path crashReportsOf(const std::string& applicationName);
