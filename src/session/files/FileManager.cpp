#include "session/files/FileManager.h"

#include <utility>

#include "common/AllowedHosts.h"
#include "session/files/FolderListing.h"
#include "text/Random.h"
#include "text/Url.h"

namespace solvane::service {
namespace {

using common::FileTransferInfo;
using Status = FileTransferInfo::Status;

// The customer has agreed to a file of the size that he was told, and not to one that fills the disk. The
// service rounds it.
constexpr std::int64_t sizeTolerance = 1 << 20;

FileTransferInfo describe(const std::filesystem::path& path, TransferType type) {
    FileTransferInfo info;
    info.guid = common::util::generateUuid();
    info.path = path.string();
    info.name = path.filename().string();
    info.transferType = static_cast<std::int32_t>(type);
    // What the technician has asked for needs no answer any more.
    info.isAutoDownload = type != TransferType::Offered;

    // A pipe would keep its reader waiting, and a device never ends.
    std::error_code failed;
    const bool isFile = std::filesystem::is_regular_file(path, failed);
    if (isFile) info.size = static_cast<std::int64_t>(std::filesystem::file_size(path, failed));
    info.status = isFile && !failed ? Status::New : Status::Failed;
    return info;
}

} // namespace

FileManager::FileManager(std::string fileTransferUrl, IQtNetworkPlugin& network,
                         common::ITaskScheduler& scheduler)
    : _url(std::move(fileTransferUrl)), _network(network), _queue(scheduler.createTaskQueue("FileManager")) {
    _logger.info("Init file manager");
}

FileManager::~FileManager() {
    stop();
}

bool FileManager::stop() {
    if (!Stoppable::stop()) return false;
    _queries.clear();
    _queue->finish([](bool&, std::uint32_t) {}, true);
    return true;
}

void FileManager::getFolderContent(const std::filesystem::path& path, ListedHandler onListed) {
    const bool isListed = _listings.run([path, onListed] {
        common::Logger logger("FileManager");
        onListed(listFolder(path, logger));
    });
    if (!isListed) onListed({path.string(), {}, common::FMFolderContent::Result::Failed});
}

void FileManager::prepareFileTransfer(const std::filesystem::path& path, TransferType type,
                                      TransferHandler onPrepared) {
    const bool isLookedUp =
        _lookups.run([this, path, type, queue = _queue, onPrepared = std::move(onPrepared)] {
            queue->push([this, info = describe(path, type), onPrepared](bool&, std::uint32_t) {
                if (info.status == Status::Failed) _logger.error("Requested file does not exist!");
                _transfers[info.guid] = info;
                onPrepared(info);
            });
        });
    if (!isLookedUp) _logger.error("Too many files are asked for at once");
}

IHttpQuery* FileManager::createQuery(const std::string& guid, const char* path, TransferHandler onEnd) {
    if (!common::isServiceAddress(_url)) {
        _logger.warning(_url.empty() ? "File transfer url is empty" : "File transfer url is forbidden");
        return nullptr;
    }
    auto& query = _queries[guid];
    query = _network.createHttpQuery();
    query->setUrl(_url + path + common::util::urlEncode(guid));
    query->setErrorHandler([this](IHttpQuery::Error error) {
        _logger.error("Error occurred during file transfer request with error: %s", toString(error));
    });
    query->setFinishedHandler(
        [this, guid, onEnd = std::move(onEnd)](bool success) { finish(guid, success, onEnd); });
    return query.get();
}

void FileManager::uploadFile(const std::string& guid, TransferHandler onEnd, ProgressHandler onProgress) {
    _logger.info("Send file. Guid: %s", guid.c_str());
    auto* const query = createQuery(guid, "/Transfer/Upload?guid=", onEnd);
    if (!query) return finishLater(guid, std::move(onEnd));
    const auto info = getFileInfo(guid);
    _logger.debug("Sending file: %s", common::util::urlEncode(info.name).c_str());
    query->setOperation(IHttpQuery::Operation::Put);
    query->setUploadProgressHandler(std::move(onProgress));
    query->transferFile(info.path);
}

void FileManager::downloadFile(const std::string& guid, const std::filesystem::path& target,
                               TransferHandler onEnd, ProgressHandler onProgress) {
    _logger.info("Download file. Guid: %s", guid.c_str());
    auto* const query = createQuery(guid, "/Transfer/Download?guid=", onEnd);
    if (!query) return finishLater(guid, std::move(onEnd));
    const auto info = getFileInfo(guid);
    _logger.debug("Downloading file: %s", common::util::urlEncode(info.name).c_str());
    query->setOperation(IHttpQuery::Operation::Get);
    query->limitDownload(info.size + sizeTolerance);
    query->setDownloadProgressHandler(std::move(onProgress));
    query->downloadFile(target.string());
}

void FileManager::finish(const std::string& guid, bool success, const TransferHandler& onEnd) {
    // The query is the one that is just calling.
    const auto query = _queries.extract(guid);
    auto info = getFileInfo(guid);
    if (success) _logger.debug("File transfer finished successfully!");
    info.status = success ? Status::Finished : Status::Failed;
    onEnd(info);
}

void FileManager::finishLater(const std::string& guid, TransferHandler onEnd) {
    _queue->push(
        [this, guid, onEnd = std::move(onEnd)](bool&, std::uint32_t) { finish(guid, false, onEnd); });
}

FileTransferInfo* FileManager::find(const std::string& guid) {
    const auto found = _transfers.find(guid);
    if (found != _transfers.end()) return &found->second;
    _logger.debug("There is no file info with the following guid in the list: %s", guid.c_str());
    return nullptr;
}

void FileManager::setTransferProgress(const std::string& guid, std::int64_t progress) {
    if (auto* const info = find(guid)) info->progress = progress;
}

void FileManager::addFileInfo(const std::string& guid, const FileTransferInfo& info) {
    if (!_transfers.emplace(guid, info).second)
        _logger.warning("A file info with the following guid already exists: %s", guid.c_str());
}

void FileManager::updateFileInfo(const std::string& guid, const FileTransferInfo& info) {
    if (auto* const known = find(guid)) *known = info;
    // Letting go of a query ends it, and takes back what it has written.
    if (info.status == Status::Cancelled) _queries.erase(guid);
}

FileTransferInfo FileManager::getFileInfo(const std::string& guid) const {
    const auto found = _transfers.find(guid);
    return found == _transfers.end() ? FileTransferInfo() : found->second;
}

} // namespace solvane::service
