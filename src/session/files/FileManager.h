#pragma once

#include <map>
#include <memory>
#include <string>

#include "common/events/Stoppable.h"
#include "common/logging/Logger.h"
#include "common/tasks/ITaskScheduler.h"
#include "qt-platform/IQtNetworkPlugin.h"
#include "session/files/DiskThreads.h"
#include "session/files/IFileManager.h"

namespace solvane::service {

// Moves the session's files between this computer and the servers. Lives on the main thread, and touches no
// disk there.
class FileManager final : public IFileManager, public common::Stoppable {
public:
    // Both must outlive the object.
    FileManager(std::string fileTransferUrl, IQtNetworkPlugin& network, common::ITaskScheduler& scheduler);
    ~FileManager() override;

    // Ends all transfers; no handler is called any more.
    bool stop() override;

    // IFileManager
    void getFolderContent(const std::filesystem::path& path, ListedHandler onListed) override;
    void prepareFileTransfer(const std::filesystem::path& path, TransferType type,
                             PreparedHandler onPrepared) override;
    void uploadFile(const FileTransferInfo& file, EndHandler onEnd, ProgressHandler onProgress) override;
    void downloadFile(const FileTransferInfo& file, const Place& place, EndHandler onEnd,
                      ProgressHandler onProgress) override;
    void stopTransfer(const std::string& guid) override { _queries.erase(guid); }

private:
    // The transfer that was cut, or a new one. Null when the servers' address for files is missing or
    // forbidden.
    IHttpQuery* findQuery(const std::string& guid, const char* path, EndHandler onEnd);
    void finish(const std::string& guid, bool success, const EndHandler& onEnd);

    const std::string _url;
    IQtNetworkPlugin& _network;
    common::Logger _logger{"FileManager"};
    // Also held by jobs that still run on other threads when the process ends.
    const std::shared_ptr<common::ITaskQueue> _queue;
    struct Running {
        QtOwned<IHttpQuery> query;
        IHttpQuery::Error error = IHttpQuery::Error::NoError;
    };
    std::map<std::string, Running> _queries;
    DiskThreads _disks;
    // A large folder keeps a processor busy for a second.
    DiskThreads _folders{4};
};

} // namespace solvane::service
