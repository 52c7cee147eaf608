#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "platform/crash/ReportFolders.h"

// The reports in one database folder. Several handlers can use the same folder.
class ReportStore {
public:
    explicit ReportStore(const std::filesystem::path& database);

    // Adds the whole report or nothing. Deletes the oldest reports when there are too many.
    bool add(const std::string& name, const std::string& text) const;

    bool uploadsEnabled() const;
    // The reports that the server has not received yet, oldest first. Remove each one after its upload.
    std::vector<std::filesystem::path> pendingUploads() const;

    const platform::ReportFolders folders;

private:
    const std::filesystem::path _database;
};
