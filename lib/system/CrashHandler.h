#pragma once

#include <map>
#include <string>

namespace common {
class IParams;
}

// From now on a crash of this process leaves a report, which also goes to the monitoring server. A handler
// process sees to it as long as this one lives. Failures are logged; the process then goes on without
// reports.
//
// `applicationName` names the database: "Service" gives "ServiceCrashReportDB" in the application-data
// folder. Attachments are files by name, read at the time of the crash; secrets in JSON files are masked.
void SetupCrashHandler(const common::IParams& parameters, const std::string& applicationName,
                       const std::map<std::string, std::string>& attachments = {});
