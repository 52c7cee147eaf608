#include "session/files/FileManager.h"

#include <optional>
#include <utility>

#include "common/AllowedHosts.h"
#include "common/Folders.h"
#include "session/files/FolderListing.h"
#include "system/AgentPrograms.h"
#include "system/ConsoleUser.h"
#include "text/IgnoreCase.h"
#include "text/Random.h"
#include "text/Url.h"

namespace solvane::service {
namespace {

using common::FileProblem;
using common::FileTransferInfo;
using Status = FileTransferInfo::Status;

constexpr std::int64_t kibibyte = 1024;

FileTransferInfo describe(const std::filesystem::path& path, TransferType type) {
    FileTransferInfo info;
    info.guid = common::util::generateUuid();
    info.path = path.string();
    info.name = path.filename().string();
    info.transferType = type;
    info.status = Status::New;
    return info;
}

// The technician fetches the client's logs without the customer's rights, since the customer can't read them
// all.
bool isLog(const FileTransferInfo& info) {
    return info.transferType == TransferType::LogFile;
}

// A technician could name a file on a computer of their own ("\\server\share"). Windows would sign the
// customer in there, and that computer could misuse it. Paths on the customer's drives begin with a letter.
bool isElsewhere(const std::filesystem::path& path) {
    const auto text = path.string();
    return text.rfind('\\', 0) == 0 || text.rfind("//", 0) == 0 || text.rfind("/\\", 0) == 0;
}

// The files of any client on this computer. With an agent's token, the technician could speak for the agent
// to the servers. While no user is signed in, the service may read all files, and only this check protects
// these.
bool isClientsOwn(const std::filesystem::path& path) {
    std::error_code unknown;
    const auto agents = common::util::agentsFolder(), own = common::util::getModuleDirectory();
    // With another session's number, they could pose as its customer.
    const auto hasClient = [&](const std::filesystem::path& folder) {
        return std::filesystem::equivalent(folder, own, unknown) ||
               std::filesystem::exists(folder / "VeyradeskService.exe", unknown);
    };
    for (auto place = path.parent_path(); place.has_relative_path(); place = place.parent_path()) {
        const auto name = common::toLowerAscii(place.filename().string());
        const bool isKept = name == "appdata" || name == "service";
        if (std::filesystem::equivalent(place, agents, unknown) || (isKept && hasClient(place.parent_path())))
            return true;
    }
    // In a client's folder, only the parameters are closed: a download lies among the customer's own files.
    return common::toLowerAscii(path.filename().string()).find(".json") != std::string::npos &&
           hasClient(path.parent_path());
}

// The place is where the file really lies, behind all links.
bool mayBeSent(const FileTransferInfo& info, const std::filesystem::path& place) {
    if (!isLog(info)) {
        const bool isRequested = info.transferType == TransferType::Requested;
        return !isRequested || !isClientsOwn(place);
    }
    // A user can put links among the logs, to files that only the service may read.
    std::error_code unknown;
    const auto isIn = [&](const std::filesystem::path& folder) {
        return std::filesystem::equivalent(place.parent_path(), folder, unknown);
    };
    return place.filename() == info.name &&
           (isIn(common::util::getAppDataFolder()) || isIn(common::util::getServiceLogFolder())) &&
           std::filesystem::hard_link_count(place, unknown) == 1;
}

// Waits for the disk.
FileTransferInfo lookUp(FileTransferInfo info) {
    std::optional<common::util::AsConsoleUser> customer;
    if (!isLog(info)) customer.emplace();
    // Neither a pipe nor a device: their reader could wait for ever.
    std::error_code failed;
    const auto place = std::filesystem::canonical(info.path, failed);
    const bool isFile = !failed && std::filesystem::is_regular_file(place, failed);
    if (isFile) info.size = static_cast<std::int64_t>(std::filesystem::file_size(place, failed));
    if (!isFile || failed || !mayBeSent(info, place)) info.problem = FileProblem::Unreadable;
    return info;
}

// Only these answers are the servers'. All others may come from something on the way, such as a proxy, and
// may be gone at the next try.
FileProblem problemOf(IHttpQuery::Error error) {
    switch (error) {
        case IHttpQuery::Error::ContentNotFoundError:
        case IHttpQuery::Error::ContentGoneError:
        case IHttpQuery::Error::ContentConflictError:
            return FileProblem::Lost;
        default:
            return FileProblem::Cut;
    }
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
    _queue->finish([] {}, true);
    return true;
}

void FileManager::getFolderContent(const std::filesystem::path& path, ListedHandler onListed) {
    const bool isListed = !isElsewhere(path) && _folders.run([path, onListed] {
        common::Logger logger("FileManager");
        const common::util::AsConsoleUser customer;
        onListed(listFolder(path, logger)).wait();
    });
    if (!isListed) onListed({path.string(), {}, common::FMFolderContent::Result::Failed});
}

void FileManager::prepareFileTransfer(const std::filesystem::path& path, TransferType type,
                                      PreparedHandler onPrepared) {
    auto info = describe(path, type);
    if (type == TransferType::Requested && isElsewhere(path)) {
        _logger.error("The requested file is on another computer");
        info.problem = FileProblem::Unreadable;
        return onPrepared(info);
    }
    const bool isLookedUp = _disks.run([this, info, queue = _queue, onPrepared] {
        queue->push([this, info = lookUp(info), onPrepared] {
            if (info.problem != FileProblem::None) _logger.error("Requested file does not exist!");
            onPrepared(info);
        });
    });
    if (isLookedUp) return;
    _logger.error("Too many files are asked for at once");
    info.problem = FileProblem::Unreadable;
    onPrepared(info);
}

IHttpQuery* FileManager::findQuery(const std::string& guid, const char* path, EndHandler onEnd) {
    if (!common::isServiceAddress(_url)) {
        _logger.warning(_url.empty() ? "File transfer url is empty" : "File transfer url is forbidden");
        _queue->push([onEnd = std::move(onEnd)] { onEnd(FileProblem::Lost, {}); });
        return nullptr;
    }
    auto& running = _queries[guid];
    if (!running.query) running.query = _network.createHttpQuery();
    running.error = IHttpQuery::Error::NoError;
    auto& query = *running.query;
    query.setUrl(_url + path + common::util::urlEncode(guid));
    query.setErrorHandler([this, guid](IHttpQuery::Error error) {
        _logger.error("Error occurred during file transfer request with error: %s", toString(error));
        _queries.at(guid).error = error;
    });
    query.setFinishedHandler(
        [this, guid, onEnd = std::move(onEnd)](bool success) { finish(guid, success, onEnd); });
    return &query;
}

void FileManager::uploadFile(const FileTransferInfo& file, EndHandler onEnd, ProgressHandler onProgress) {
    _logger.info("Send file. Guid: %s", file.guid.c_str());
    auto* const query = findQuery(file.guid, "/Transfer/Upload?guid=", std::move(onEnd));
    if (!query) return;
    _logger.debug("Sending file: %s", common::util::urlEncode(file.name).c_str());
    query->setOperation(IHttpQuery::Operation::Put);
    // The technician may fetch a file while no user is signed in.
    if (!isLog(file)) query->useCustomersRights(file.isFetched());
    query->setFileCheck([file](const auto& place) { return mayBeSent(file, place); });
    query->setUploadProgressHandler(std::move(onProgress));
    query->transferFile(file.path);
}

void FileManager::downloadFile(const FileTransferInfo& file, const Place& place, EndHandler onEnd,
                               ProgressHandler onProgress) {
    _logger.info("Download file. Guid: %s", file.guid.c_str());
    auto* const query = findQuery(file.guid, "/Transfer/Download?guid=", std::move(onEnd));
    if (!query) return;
    _logger.debug("Downloading file: %s", common::util::urlEncode(file.name).c_str());
    query->setOperation(IHttpQuery::Operation::Get);
    // The size is rounded. A file of another size is not the one that the customer has agreed to.
    const auto mostBytes = file.size + kibibyte;
    query->limitDownload(mostBytes, file.size - kibibyte);
    query->expectDownload(mostBytes);
    query->enableReplacing(place.replacedTime);
    query->useCustomersRights(false);
    query->setDownloadProgressHandler(std::move(onProgress));
    query->downloadFile(place.path);
}

void FileManager::finish(const std::string& guid, bool success, const EndHandler& onEnd) {
    auto& [query, error] = _queries.at(guid);
    if (success) _logger.debug("File transfer finished successfully!");
    const auto fileProblem = query->fileProblem();
    const auto problem = success || fileProblem != FileProblem::None ? fileProblem : problemOf(error);
    const auto path = query->filePath();
    // Kept until the end of this function, since the transfer itself is calling.
    const auto ended = problem == FileProblem::Cut ? decltype(_queries)::node_type() : _queries.extract(guid);
    onEnd(problem, path);
}

} // namespace solvane::service
