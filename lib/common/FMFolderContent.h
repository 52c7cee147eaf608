#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace common {

// A file or folder of the customer's, as the technician sees it.
struct FMFolderEntry {
    std::string name;
    // -1 when unknown.
    std::int64_t size = 0;
    // The time of the last change, in seconds since 1970. -1 when unknown.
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
