/*
 * Keeps reports as files in two folders, one to read and one as the queue for the upload. A report
 * is written under a temporary name, linked into the queue if uploads are enabled, and then
 * renamed into the report folder. Both entries are the same file on disk, so removing one after
 * its upload leaves the other.
 */
#include "ReportStore.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>

namespace fs = std::filesystem;

namespace {

constexpr std::size_t keptReports = 100;
constexpr std::size_t keptUploads = 20;

bool writeWhole(const fs::path& path, std::string_view text) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (file < 0) return false;
    while (!text.empty()) {
        const auto count = write(file, text.data(), text.size());
        if (count <= 0) break;
        text.remove_prefix(static_cast<std::size_t>(count));
    }
    // The data must be on the disk before the caller gives the file its final name.
    const bool isWhole = text.empty() && fsync(file) == 0;
    close(file);
    return isWhole;
}

// Sorted by name, and so by time.
std::vector<fs::path> filesIn(const fs::path& folder) {
    std::vector<fs::path> files;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        files.push_back(entry->path());
    }
    std::sort(files.begin(), files.end());
    return files;
}

void keepLatest(const fs::path& folder, std::size_t count) {
    const auto files = filesIn(folder);
    std::error_code ignored;
    // With 103 files and a count of 100, this removes the first three. Subtracting the count from
    // the size instead would wrap around when there are fewer files.
    for (std::size_t i = 0; i + count < files.size(); ++i) fs::remove(files[i], ignored);
}

} // namespace

ReportStore::ReportStore(const fs::path& database) : folders(database), _database(database) {}

bool ReportStore::add(const std::string& name, const std::string& text) const {
    const auto fresh = _database / (name + ".new");
    std::error_code error;
    if (writeWhole(fresh, text)) {
        // The link comes first, since the temporary name is gone after the renaming. If the link
        // fails, the report is still stored.
        if (uploadsEnabled()) fs::create_hard_link(fresh, folders.uploads / name, error);
        fs::rename(fresh, folders.reports / name, error);
    }
    fs::remove(fresh, error);
    keepLatest(folders.reports, keptReports);
    keepLatest(folders.uploads, keptUploads);
    return fs::exists(folders.reports / name, error);
}

bool ReportStore::uploadsEnabled() const {
    std::error_code error;
    return fs::exists(folders.uploadsEnabled, error);
}

std::vector<fs::path> ReportStore::pendingUploads() const {
    return filesIn(folders.uploads);
}
