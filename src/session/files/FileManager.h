#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_map>

#include "common/events/Stoppable.h"
#include "common/logging/Logger.h"
#include "common/tasks/ITaskScheduler.h"
#include "qt-platform/IQtNetworkPlugin.h"
#include "session/files/DiskThread.h"
#include "session/files/IFileManager.h"

namespace solvane::service {

// The file manager of a session, whose files go to an address of the service and come from there. Lives on
// the main thread, and touches no disk on it.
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
                             TransferHandler onPrepared) override;
    void uploadFile(const std::string& guid, TransferHandler onEnd, ProgressHandler onProgress) override;
    void downloadFile(const std::string& guid, const std::filesystem::path& target, TransferHandler onEnd,
                      ProgressHandler onProgress) override;
    void setTransferProgress(const std::string& guid, std::int64_t progress) override;
    void addFileInfo(const std::string& guid, const FileTransferInfo& info) override;
    void updateFileInfo(const std::string& guid, const FileTransferInfo& info) override;
    FileTransferInfo getFileInfo(const std::string& guid) const override;

private:
    FileTransferInfo* find(const std::string& guid);
    // Null when the service has no place for files.
    IHttpQuery* createQuery(const std::string& guid, const char* path, TransferHandler onEnd);
    void finish(const std::string& guid, bool success, const TransferHandler& onEnd);
    void finishLater(const std::string& guid, TransferHandler onEnd);

    const std::string _url;
    IQtNetworkPlugin& _network;
    common::Logger _logger{"FileManager"};
    // Also held by what still runs on a worker's thread when the process ends.
    const std::shared_ptr<common::ITaskQueue> _queue;
    std::unordered_map<std::string, FileTransferInfo> _transfers;
    std::map<std::string, QtOwned<IHttpQuery>> _queries;
    DiskThread _listings;
    // A file is looked up while a slow folder is still being listed.
    DiskThread _lookups;
};

} // namespace solvane::service
