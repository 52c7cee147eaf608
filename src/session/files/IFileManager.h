#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

#include "common/FMFolderContent.h"
#include "common/FileTransferInfo.h"
#include "common/FileTransferProgressInfo.h"

namespace solvane::service {

// The values of a transfer's type, which say who has asked for it.
enum class TransferType : std::int32_t { Offered, Requested, LogFile };

// Looks into the customer's folders, and brings files to the service and back. It keeps a record of each
// transfer, by the identifier that names it everywhere.
class IFileManager {
public:
    using FileTransferInfo = common::FileTransferInfo;
    using ListedHandler = std::function<void(const common::FMFolderContent& content)>;
    using TransferHandler = std::function<void(const FileTransferInfo& info)>;
    using ProgressHandler = std::function<void(common::FileTransferProgressInfo progress)>;

    virtual ~IFileManager() = default;

    // "/" stands for the drives. The handler is called on a thread of the file manager, and may outlive who
    // asked.
    virtual void getFolderContent(const std::filesystem::path& path, ListedHandler onListed) = 0;

    // Makes the record of a file that may be sent. It has failed already when there is no such file.
    virtual void prepareFileTransfer(const std::filesystem::path& path, TransferType type,
                                     TransferHandler onPrepared) = 0;
    // These two tell how it ended, by the record's status, unless it was cancelled. Progress is told on the
    // Qt thread.
    virtual void uploadFile(const std::string& guid, TransferHandler onEnd, ProgressHandler onProgress) = 0;
    virtual void downloadFile(const std::string& guid, const std::filesystem::path& target,
                              TransferHandler onEnd, ProgressHandler onProgress) = 0;

    virtual void setTransferProgress(const std::string& guid, std::int64_t progress) = 0;
    virtual void addFileInfo(const std::string& guid, const FileTransferInfo& info) = 0;
    // A status of Cancelled stops the transfer.
    virtual void updateFileInfo(const std::string& guid, const FileTransferInfo& info) = 0;
    // A default record when there is none.
    virtual FileTransferInfo getFileInfo(const std::string& guid) const = 0;
};

} // namespace solvane::service
