#pragma once

#include <filesystem>

namespace platform {

// The files of a crash report database.
struct ReportFolders {
    explicit ReportFolders(const std::filesystem::path& database)
        : reports(database / "reports"),
          uploads(database / "uploads"),
          uploadsEnabled(database / "uploads-enabled") {}

    // One file for each crash, and no other files: the client counts them.
    const std::filesystem::path reports;
    // Hard links to the reports that are not sent yet.
    const std::filesystem::path uploads;
    // If this file exists, reports are sent to the server.
    const std::filesystem::path uploadsEnabled;
};

} // namespace platform
