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

using common::TransferType;

// Lists the customer's folders, and moves files between this computer and the servers.
class IFileManager {
public:
    using FileTransferInfo = common::FileTransferInfo;
    // The returned future is ready when the list has been sent or dropped.
    using ListedHandler = std::function<std::future<void>(const common::FMFolderContent& content)>;
    using PreparedHandler = std::function<void(const FileTransferInfo& info)>;
    // The problem, if there was one, and where the file is now.
    using EndHandler = std::function<void(common::FileProblem problem, const std::string& path)>;
    using ProgressHandler = std::function<void(common::FileTransferProgressInfo progress)>;

    // Where the customer wants a file.
    struct Place {
        std::string path;
        // When the file that the customer has agreed to replace was last changed: see IHttpQuery.
        std::int64_t replacedTime = 0;
    };

    virtual ~IFileManager() = default;

    // "/" stands for the drives. The handler is called on a thread of the file manager, maybe after the
    // caller is gone. This thread waits until the list has been sent, since thousands of lists would fill the
    // memory.
    virtual void getFolderContent(const std::filesystem::path& path, ListedHandler onListed) = 0;

    // Describes a file that may be sent, and tells its problem if there is one.
    virtual void prepareFileTransfer(const std::filesystem::path& path, TransferType type,
                                     PreparedHandler onPrepared) = 0;
    // These two tell how the transfer has ended, unless it was stopped. After a cut, the same call goes on
    // where the transfer was, if the servers can. Progress is told on another thread.
    virtual void uploadFile(const FileTransferInfo& file, EndHandler onEnd, ProgressHandler onProgress) = 0;
    virtual void downloadFile(const FileTransferInfo& file, const Place& place, EndHandler onEnd,
                              ProgressHandler onProgress) = 0;
    // Removes what it has written so far.
    virtual void stopTransfer(const std::string& guid) = 0;
};

} // namespace solvane::service
