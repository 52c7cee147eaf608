#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <future>
#include <string>

#include "common/FMFolderContent.h"
#include "common/FileTransferInfo.h"
#include "common/FileTransferProgressInfo.h"

namespace solvane::service {

// The values of a transfer's type, which say who has asked for it.
enum class TransferType : std::int32_t { Offered, Requested, LogFile };

// Looks into the customer's folders, and brings files to the service and back.
class IFileManager {
public:
    using FileTransferInfo = common::FileTransferInfo;
    // What it returns is ready when the content has left, sent or not.
    using ListedHandler = std::function<std::future<void>(const common::FMFolderContent& content)>;
    using PreparedHandler = std::function<void(const FileTransferInfo& info)>;
    // What was in its way, and where the file is now.
    using EndHandler = std::function<void(common::FileProblem problem, const std::string& path)>;
    using ProgressHandler = std::function<void(common::FileTransferProgressInfo progress)>;

    // Where the customer wants a file.
    struct Place {
        std::string path;
        // When what is there, and the customer has agreed to replace, was last changed: see IHttpQuery.
        std::int64_t replacedTime = 0;
    };

    virtual ~IFileManager() = default;

    // "/" stands for the drives. The handler is called on a thread of the file manager, and may outlive who
    // asked. The thread goes on when the content has left: thousands of lists would fill the memory.
    virtual void getFolderContent(const std::filesystem::path& path, ListedHandler onListed) = 0;

    // Describes a file that may be sent, with its problem when there is one.
    virtual void prepareFileTransfer(const std::filesystem::path& path, TransferType type,
                                     PreparedHandler onPrepared) = 0;
    // These two tell how it ended, unless it was stopped. When the way was cut, the same call goes on from
    // where it was, if the service can. Progress is told on the Qt thread.
    virtual void uploadFile(const FileTransferInfo& file, EndHandler onEnd, ProgressHandler onProgress) = 0;
    virtual void downloadFile(const FileTransferInfo& file, const Place& place, EndHandler onEnd,
                              ProgressHandler onProgress) = 0;
    // Takes back what it has written.
    virtual void stopTransfer(const std::string& guid) = 0;
};

} // namespace solvane::service
