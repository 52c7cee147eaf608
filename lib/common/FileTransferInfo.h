#pragma once

#include <chrono>
#include <cstdint>
#include <string>

namespace common {

// Why a file has not arrived, or not yet.
enum class FileProblem : std::int32_t {
    None,
    // The file itself: it will not come.
    Unreadable,
    // Others have written to it while it was sent.
    Changed,
    // Whoever had it has it no longer.
    Lost,
    // The place that the customer has chosen: another one may do.
    NoRoom,
    NotWritable,
    // The way: it goes on by itself.
    Cut,
    OnHold,
};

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
    // 0 is offered by either side, 1 and 2 are what the technician has asked for; 3 is not known yet.
    std::int32_t transferType = 3;
    Status status = Status::Unknown;
    FileProblem problem = FileProblem::None;

    // A file or a log of the customer's, which the technician has asked for.
    bool isFetched() const { return transferType == 1 || transferType == 2; }
    // Stored without asking the customer.
    bool isAutoDownload = true;
    // When the transfer began, in milliseconds since 1970.
    std::int64_t time = std::chrono::duration_cast<std::chrono::milliseconds>(
                            std::chrono::system_clock::now().time_since_epoch())
                            .count();
};

} // namespace common
