/*
 * Prepares the folders for reports and uploads, and keeps the upload setting as a file whose mere
 * existence means yes. ReportStore checks for that file at each use, so a change takes effect
 * without a restart of the handler.
 */
#include <fstream>

#include "crashpad.h"
#include "platform/crash/ReportFolders.h"

namespace crashpad {

namespace fs = std::filesystem;

std::unique_ptr<CrashReportDatabase> CrashReportDatabase::Initialize(const fs::path& folder) {
    const platform::ReportFolders folders(folder);
    std::error_code error;
    // A link could lead to another user's files, and sent reports are deleted.
    for (const auto& place : {folder, folders.reports, folders.uploads}) {
        // Removes the link, not its target. The database folder comes first, since the other paths
        // may lead through it.
        if (fs::is_symlink(place, error)) fs::remove(place, error);
    }
    fs::create_directories(folders.reports, error);
    if (!error) fs::create_directories(folders.uploads, error);
    if (error) return nullptr;
    return std::unique_ptr<CrashReportDatabase>(new CrashReportDatabase(folder));
}

bool Settings::SetUploadsEnabled(bool enabled) {
    const auto mark = platform::ReportFolders(_database).uploadsEnabled;
    std::error_code error;
    if (!enabled) {
        // A mark that is already gone is no error, so disabling twice succeeds.
        fs::remove(mark, error);
        return !error;
    }
    return std::ofstream(mark).good();
}

} // namespace crashpad
