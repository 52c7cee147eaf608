#pragma once

#include <chrono>
#include <cstdint>
#include <string>

namespace common {

// Why a file has not arrived yet.
enum class FileProblem : std::int32_t {
    None,
    // The file can't be read, and will not come.
    Unreadable,
    // The file was changed while it was sent.
    Changed,
    // The sender no longer has the file.
    Lost,
    // The file can't be written at the place that the customer has chosen. Another place may do.
    NoRoom,
    NotWritable,
    // The connection is cut. The transfer goes on by itself.
    Cut,
    OnHold,
};

// One side offers the file, or the technician asks for a file or a log of the customer's.
enum class TransferType : std::int32_t { Offered, Requested, LogFile, Unknown };

// A file that is sent between the customer and the technician.
struct FileTransferInfo {
    enum class Status : std::int32_t { New, InProgress, Cancelled, Failed, Finished, Unknown };

    std::string sender;
    std::string cancelledBy;
    std::string path;
    std::string name;
    std::int64_t size = 0;
    std::int64_t progress = 0;
    std::string guid;
    TransferType transferType = TransferType::Unknown;
    Status status = Status::Unknown;
    FileProblem problem = FileProblem::None;

    // The technician has asked for it.
    bool isFetched() const {
        return transferType == TransferType::Requested || transferType == TransferType::LogFile;
    }
    // It is stored without a question to the customer.
    bool isAutoDownload = true;
    // The start of the transfer, in milliseconds since 1970.
    std::int64_t time = std::chrono::duration_cast<std::chrono::milliseconds>(
                            std::chrono::system_clock::now().time_since_epoch())
                            .count();
};

} // namespace common
