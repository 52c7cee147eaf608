#pragma once

#include <filesystem>
#include <map>
#include <string>

namespace common {
class IParams;
}

// Starts a handler process that writes a report when this process crashes, and sends it to the monitoring
// server. Without the handler, the process goes on without reports.
//
// `applicationName` names the database, see below. Attachments are files by name, read at the time of the
// crash; secrets in JSON files are masked.
void SetupCrashHandler(const common::IParams& parameters, const std::string& applicationName,
                       const std::map<std::string, std::string>& attachments = {});

// The folder of a process's crash reports: "Service" gives "ServiceCrashReportDB". The reports of the windows
// lie in their user's folder, since they can hold what the user has typed.
std::filesystem::path crashReportsOf(const std::string& applicationName);
