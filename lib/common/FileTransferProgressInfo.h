#pragma once

#include <cstdint>
#include <string>

namespace common {

struct FileTransferProgressInfo {
    // -1 when unknown.
    std::int64_t totalBytes = 0;
    std::int64_t transferredBytes = 0;
    std::string filePath;
};

} // namespace common
