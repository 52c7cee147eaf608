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

// A folder that holds one file for each crash in its subfolder "reports".
class CrashReportDatabase {
public:
    // Opens the database or makes it; null when that fails.
    static std::unique_ptr<CrashReportDatabase> Initialize(const std::filesystem::path& folder);

    Settings* GetSettings() { return &_settings; }

private:
    explicit CrashReportDatabase(std::filesystem::path folder) : _settings(std::move(folder)) {}

    Settings _settings;
};

class CrashpadClient {
public:
    // From now on a crash of this process is reported. The handler ends with this process; a second call puts
    // another one in its place. It understands these arguments:
    //   --attachment=NAME=FILE  goes with the report, as the file is at the time of the crash
    //   --mask=WORD             hides, in attached JSON, the values of members whose name contains the word
    // An asynchronous start does not wait for the handler to be ready; a crash waits for that then.
    bool StartHandler(const std::filesystem::path& handler, const std::filesystem::path& database,
                      const std::filesystem::path& metrics, const std::string& url,
                      const std::map<std::string, std::string>& annotations,
                      const std::vector<std::string>& arguments, bool restartable, bool asynchronousStart);
    // After an asynchronous start: whether the handler is ready, at the latest after this time.
    bool WaitForHandlerStart(unsigned int timeoutMs);
};

} // namespace crashpad
