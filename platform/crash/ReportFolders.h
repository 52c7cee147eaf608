#pragma once

#include <filesystem>

namespace platform {

// What a database of crash reports consists of.
struct ReportFolders {
    explicit ReportFolders(const std::filesystem::path& database)
        : reports(database / "reports"),
          uploads(database / "uploads"),
          uploadsEnabled(database / "uploads-enabled") {}

    // One file for each crash, and nothing else: they are counted.
    const std::filesystem::path reports;
    // Second names of the reports that the server has yet to take.
    const std::filesystem::path uploads;
    // A file that is there when reports go to the server.
    const std::filesystem::path uploadsEnabled;
};

} // namespace platform
