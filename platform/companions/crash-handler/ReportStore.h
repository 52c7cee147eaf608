#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "platform/crash/ReportFolders.h"

// The reports of one database. Other handlers may use the same one.
class ReportStore {
public:
    explicit ReportStore(const std::filesystem::path& database);

    // The report is there whole or not at all. Of old reports only the latest stay.
    bool add(const std::string& name, const std::string& text) const;

    bool uploadsEnabled() const;
    // What the server has yet to take, the oldest first. Remove what it took.
    std::vector<std::filesystem::path> pendingUploads() const;

    const platform::ReportFolders folders;

private:
    const std::filesystem::path _database;
};
