#pragma once

#include <chrono>
#include <cstdint>
#include <string>

namespace common {

// One file on its way between the customer and the technician.
struct FileTransferInfo {
    enum class Status : std::int32_t { New, InProgress, Cancelled, Failed, Finished, Unknown };

    std::string sender;
    std::string cancelledBy;
    std::string path;
    std::string name;
    std::int64_t size = 0;
    std::int64_t progress = 0;
    std::string guid;
    // 0 comes from the technician; 3 is not known yet.
    std::int32_t transferType = 3;
    Status status = Status::Unknown;
    // Stored without asking the customer.
    bool isAutoDownload = true;
    // When the transfer began, in milliseconds since 1970.
    std::int64_t time = std::chrono::duration_cast<std::chrono::milliseconds>(
                            std::chrono::system_clock::now().time_since_epoch())
                            .count();
};

} // namespace common
