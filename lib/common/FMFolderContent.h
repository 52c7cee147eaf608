#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace common {

// What a technician sees of one thing in a customer's folder.
struct FMFolderEntry {
    std::string name;
    // -1 when unknown.
    std::int64_t size = 0;
    // Of the last change, in seconds since 1970; -1 when unknown.
    std::int64_t time = 0;
    bool isFolder = false;
};

struct FMFolderContent {
    enum class Result : std::int32_t { Listed, Failed, PermissionDenied };

    std::string path;
    std::vector<FMFolderEntry> entries;
    Result result = Result::Listed;
};

} // namespace common
