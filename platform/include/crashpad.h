#pragma once

// Crash reports, written by a process of its own.
// Real, on ptrace: a report is a text with the stacks of all threads.

#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace crashpad {

class Settings {
public:
    explicit Settings(std::filesystem::path database) : _database(std::move(database)) {}

    bool SetUploadsEnabled(bool enabled);

private:
    const std::filesystem::path _database;
};

// A folder of crash reports. The subfolder "reports" has one file for each crash.
class CrashReportDatabase {
public:
    // Opens or creates the database. Returns null on failure.
    static std::unique_ptr<CrashReportDatabase> Initialize(const std::filesystem::path& folder);

    Settings* GetSettings() { return &_settings; }

private:
    explicit CrashReportDatabase(std::filesystem::path folder) : _settings(std::move(folder)) {}

    Settings _settings;
};

class CrashpadClient {
public:
    // Reports a later crash of this process. The handler ends with this process. A second call replaces the
    // handler. The argument --attachment=NAME=FILE adds a file to the report, as it is at the time of the
    // crash. In a file of parameters, the secrets are hidden.
    //
    // An asynchronous start does not wait for the handler. A crash waits for it.
    bool StartHandler(const std::filesystem::path& handler, const std::filesystem::path& database,
                      const std::filesystem::path& metrics, const std::string& url,
                      const std::map<std::string, std::string>& annotations,
                      const std::vector<std::string>& arguments, bool restartable, bool asynchronousStart);
    // After an asynchronous start: waits for the handler, at most for this time.
    bool WaitForHandlerStart(unsigned int timeoutMs);
};

} // namespace crashpad
