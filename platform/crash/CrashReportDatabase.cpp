#include <sys/stat.h>
#include <unistd.h>

#include <fstream>

#include "crashpad.h"
#include "platform/crash/ReportFolders.h"
#include "platform/system/FileOwner.h"

namespace crashpad {

namespace fs = std::filesystem;

namespace {

// Not a link, and nobody else's, who could put links into it.
bool isOurs(const fs::path& folder) {
    struct stat status {};
    return lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid();
}

} // namespace

std::unique_ptr<CrashReportDatabase> CrashReportDatabase::Initialize(const fs::path& folder) {
    const platform::ReportFolders folders(folder);
    std::error_code error;
    // It may lie where everybody can write.
    if (fs::exists(fs::symlink_status(folder, error)) && !isOurs(folder)) platform::makeWay(folder, error);
    fs::create_directories(folders.reports, error);
    if (!error) fs::create_directories(folders.uploads, error);
    if (error || !isOurs(folder) || !isOurs(folders.reports) || !isOurs(folders.uploads)) return nullptr;
    return std::unique_ptr<CrashReportDatabase>(new CrashReportDatabase(folder));
}

bool Settings::SetUploadsEnabled(bool enabled) {
    const auto mark = platform::ReportFolders(_database).uploadsEnabled;
    std::error_code error;
    if (!enabled) {
        fs::remove(mark, error);
        return !error;
    }
    return std::ofstream(mark).good();
}

} // namespace crashpad
