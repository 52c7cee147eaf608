#include "session/files/FileTransfers.h"

#include <algorithm>
#include <utility>

#include "session/MessageComposer.h"
#include "session/ReceivedText.h"

namespace solvane::service {

using namespace SolvaneProtocol::FileTransfer::FileTransferEvents;
using common::FileTransferInfo;
using Status = FileTransferInfo::Status;

namespace {

constexpr auto reportPeriod = std::chrono::seconds(1);

// Without a sender, a file counts as the customer's own.
constexpr char unnamedTechnician[] = "Agent";

// Not what a technician has asked for, who asks again.
bool isOffered(const FileTransferInfo& info) {
    return info.transferType == static_cast<std::int32_t>(TransferType::Offered);
}

bool isIncoming(const FileTransferInfo& info) {
    return !info.sender.empty();
}

bool isOver(const FileTransferInfo& info) {
    return info.status == Status::Cancelled || info.status == Status::Failed ||
           info.status == Status::Finished;
}

// Names come from strangers, and lead nowhere: neither into another folder nor to a drive.
std::string fileName(const std::string& offered) {
    const auto name = offered.substr(offered.find_last_of("/\\") + 1);
    return name.empty() || name == "." || name == ".." ? "file" : name;
}

// Empty for an event that this client doesn't know.
std::string guidOf(const FileTransferEventPayload& event) {
    const auto read = [&](const auto* table) { return table ? beginningOf(table->guid()) : std::string(); };
    switch (event.event_type()) {
        case FileTransferEvent::FileOffered:
            return read(event.event_as_FileOffered());
        case FileTransferEvent::FileUploaded:
            return read(event.event_as_FileUploaded());
        case FileTransferEvent::FileDownloadStarted:
            return read(event.event_as_FileDownloadStarted());
        case FileTransferEvent::FileTransferCancelled:
            return read(event.event_as_FileTransferCancelled());
        case FileTransferEvent::FileTransferFinished:
            return read(event.event_as_FileTransferFinished());
        default:
            return {};
    }
}

} // namespace

FileTransfers::FileTransfers(IFileManager& manager, ChatLog& chat, common::ITaskQueue& queue,
                             common::ILogger& logger, const ISessionParams& params,
                             common::ISafeStore& safeStore, Send send)
    : _manager(manager),
      _chat(chat),
      _queue(queue),
      _logger(logger),
      _params(params),
      _send(std::move(send)),
      _unsent(safeStore, common::UnreturnedItems::filesKey),
      _unsaved(safeStore, common::UnreturnedItems::downloadsKey) {
    // The customer may take one before the service has told of it once more.
    for (const auto& file : _chat.files()) _manager.addFileInfo(file.guid, file);
}

// -- What the customer does

void FileTransfers::offer(const FileTransferInfo& file) {
    auto& transfer = _transfers[file.guid];
    transfer.isOurs = true;
    transfer.done.insert(FileTransferEvent::FileOffered);
    if (isOffered(file)) {
        _unsent.remove(file.guid);
        _unsent.add({file.guid, file.name, true, file.path});
        _unsent.keep();
    }
    auto info = file;
    info.status = Status::New;
    _chat.add({info, false});
    if (file.status == Status::Failed) {
        transfer.done.insert(FileTransferEvent::FileTransferCancelled);
        setStatus(file.guid, Status::Failed);
    }
    goOn(file.guid);
}

void FileTransfers::download(const std::string& guid, const std::string& target) {
    const auto info = _manager.getFileInfo(guid);
    if (!isIncoming(info) || info.status != Status::New)
        return _logger.warning("There is no file to download with this guid: %s", guid.c_str());
    _transfers[guid].target = target;
    _unsaved.remove(guid);
    _unsaved.add({guid, info.name, true, target, {}, info.size});
    _unsaved.keep();
    goOn(guid);
}

void FileTransfers::cancel(const std::string& guid) {
    const auto info = _manager.getFileInfo(guid);
    // Too late, or nothing that anybody has heard of.
    if (info.guid.empty() || isOver(info)) return;
    _transfers[guid].done.insert(FileTransferEvent::FileTransferCancelled);
    setStatus(guid, Status::Cancelled);
    goOn(guid);
}

void FileTransfers::cancelRequested() {
    for (const auto& [guid, transfer] : _transfers) {
        if (!isOffered(_manager.getFileInfo(guid))) cancel(guid);
    }
}

// -- What the service tells

void FileTransfers::onEvent(const FileTransferEventPayload& event, const std::string& technician,
                            std::int64_t time, bool isHistory) {
    const auto guid = guidOf(event);
    if (guid.empty()) return _logger.warning("Empty file guid received with file transfer event.");
    const auto& name = technician.empty() ? unnamedTechnician : technician;
    if (const auto* const offered = event.event_as_FileOffered();
        offered && !_transfers.count(guid) && !_chat.isFull())
        addOffered(*offered, name, time, isHistory);
    const auto found = _transfers.find(guid);
    if (found == _transfers.end() || !found->second.known.insert(event.event_type()).second) return;

    const auto info = _manager.getFileInfo(guid);
    switch (event.event_type()) {
        case FileTransferEvent::FileUploaded:
            _unsent.remove(guid);
            // The technician's file waits there for the customer.
            if (!isIncoming(info) && !isOver(info)) setStatus(guid, Status::Finished);
            break;
        case FileTransferEvent::FileDownloadStarted:
            if (!isOver(info)) setStatus(guid, Status::InProgress);
            break;
        case FileTransferEvent::FileTransferCancelled: {
            const bool isTechnicians =
                event.event_as_FileTransferCancelled()->party() == FileTransferParty::Technician;
            // What has been received is here, and what has failed has failed. But this client also says it of
            // a file that the service has sent and the disk has not taken.
            const bool isTooLate =
                isOver(info) && (info.status != Status::Finished || (isIncoming(info) && isTechnicians));
            if (!isTooLate) setStatus(guid, Status::Cancelled, isTechnicians ? name : std::string());
            break;
        }
        case FileTransferEvent::FileTransferFinished:
            // All bytes have left the service. Until they are written, the end here counts.
            if (!isOver(info) && !found->second.isRunning && found->second.target.empty())
                setStatus(guid, Status::Finished);
            break;
        default:
            break;
    }
    if (_isAccepted) goOn(guid);
}

void FileTransfers::addOffered(const FileOffered& offered, const std::string& technician, std::int64_t time,
                               bool isHistory) {
    constexpr std::int64_t kibibyte = 1024;
    FileTransferInfo info;
    info.guid = beginningOf(offered.guid());
    info.name = info.path = fileName(beginningOf(offered.name()));
    info.size = offered.size_kib() * kibibyte;
    info.isAutoDownload = offered.auto_download();
    info.transferType = static_cast<std::int32_t>(TransferType::Offered);
    info.status = Status::New;
    info.time = time;
    if (offered.party() == FileTransferParty::Technician) info.sender = technician;
    auto& transfer = _transfers[info.guid];
    if (const auto* const ours = _unsent.find(info.guid)) {
        transfer.isOurs = true;
        info.path = ours->path;
    }
    // The customer has taken one of that size, and not whatever is offered under its id now.
    if (const auto* const taken = _unsaved.find(info.guid); taken && taken->size == info.size)
        transfer.target = taken->path;
    _manager.addFileInfo(info.guid, info);
    _chat.add({info, isHistory});
}

void FileTransfers::onAccepted() {
    _isAccepted = true;
    offerLost();
    goOnWithAll();
}

void FileTransfers::onLinkLost() {
    _isAccepted = _isTechnicianHere = false;
    // What was said last may have been lost; the next acceptance tells.
    for (auto& [guid, transfer] : _transfers) transfer.told.clear();
}

void FileTransfers::setTechnicianHere(bool isHere) {
    _isTechnicianHere = isHere;
    goOnWithAll();
}

// -- What follows

// What the process before this one has taken, and the service has not heard of.
void FileTransfers::offerLost() {
    const auto unsent = _unsent.all();
    for (const auto& file : unsent) {
        if (_transfers.count(file.id)) continue;
        _manager.prepareFileTransfer(file.path, TransferType::Offered,
                                     [this, guid = file.id](FileTransferInfo info) {
                                         if (_transfers.count(guid)) return;
                                         // The customer sees it under this one.
                                         info.guid = guid;
                                         _manager.addFileInfo(guid, info);
                                         offer(info);
                                     });
    }
}

void FileTransfers::goOnWithAll() {
    for (const auto& [guid, transfer] : _transfers) goOn(guid);
}

void FileTransfers::goOn(const std::string& guid) {
    if (!_isAccepted) return;
    auto& transfer = _transfers.at(guid);
    const auto info = _manager.getFileInfo(guid);
    if (!isOver(info) && !transfer.isRunning) {
        if (!transfer.target.empty()) {
            if (_isTechnicianHere) startDownload(guid, transfer);
        } else if (hasDied(transfer, info)) {
            _logger.warning("A file transfer has ended with the process that had it: %s", guid.c_str());
            fail(guid);
        } else if (transfer.isOurs && transfer.known.count(FileTransferEvent::FileOffered) &&
                   !transfer.done.count(FileTransferEvent::FileUploaded)) {
            startUpload(guid, transfer);
        }
    }
    tellService(guid, transfer);
}

// What another process of this session has begun, and can't go on with.
bool FileTransfers::hasDied(const Transfer& transfer, const FileTransferInfo& info) const {
    return isIncoming(info) ? transfer.known.count(FileTransferEvent::FileDownloadStarted) > 0
                            : !transfer.isOurs && !transfer.known.count(FileTransferEvent::FileUploaded);
}

void FileTransfers::startUpload(const std::string& guid, Transfer& transfer) {
    transfer.isRunning = true;
    const auto onEnd = [this, guid](const FileTransferInfo& ended) {
        auto& transfer = _transfers.at(guid);
        transfer.isRunning = false;
        if (ended.status == Status::Failed) return fail(guid);
        transfer.done.insert(FileTransferEvent::FileUploaded);
        goOn(guid);
    };
    _manager.uploadFile(guid, onEnd, progressHandler(guid));
    onProgress(guid, 0);
}

void FileTransfers::startDownload(const std::string& guid, Transfer& transfer) {
    transfer.isRunning = true;
    transfer.done.insert(FileTransferEvent::FileDownloadStarted);
    const auto onEnd = [this, guid](const FileTransferInfo& ended) {
        _transfers.at(guid).isRunning = false;
        if (ended.status == Status::Failed) return fail(guid);
        setStatus(guid, Status::Finished);
    };
    _manager.downloadFile(guid, std::exchange(transfer.target, {}), onEnd, progressHandler(guid));
    onProgress(guid, 0);
}

// The service has no word for it, but the other side must not wait.
void FileTransfers::fail(const std::string& guid) {
    _transfers.at(guid).done.insert(FileTransferEvent::FileTransferCancelled);
    setStatus(guid, Status::Failed);
    goOn(guid);
}

void FileTransfers::tellService(const std::string& guid, Transfer& transfer) {
    using namespace messagecomposer;
    const auto isNews = [&](FileTransferEvent event) {
        return transfer.done.count(event) && !transfer.known.count(event) && !transfer.told.count(event);
    };
    const auto tell = [&](FileTransferEvent event, const common::Bytes& message) {
        transfer.told.insert(event);
        _send(message);
    };
    const auto sessionId = _params.getSessionId();
    if (isNews(FileTransferEvent::FileOffered)) {
        // One that is cancelled before anybody has seen it was never there.
        if (!_isTechnicianHere || transfer.done.count(FileTransferEvent::FileTransferCancelled)) return;
        auto info = _manager.getFileInfo(guid);
        // Only the customer's windows tell what he offers, and can take back, from what was asked for.
        info.isAutoDownload = true;
        tell(FileTransferEvent::FileOffered, ComposeFileOffered(sessionId, info));
    }
    if (isNews(FileTransferEvent::FileUploaded))
        tell(FileTransferEvent::FileUploaded, ComposeFileUploaded(sessionId, guid));
    if (isNews(FileTransferEvent::FileDownloadStarted))
        tell(FileTransferEvent::FileDownloadStarted, ComposeFileDownloadStarted(sessionId, guid));
    if (isNews(FileTransferEvent::FileTransferCancelled))
        tell(FileTransferEvent::FileTransferCancelled, ComposeFileTransferCancelled(sessionId, guid));
}

// -- What the customer sees

IFileManager::ProgressHandler FileTransfers::progressHandler(const std::string& guid) {
    return [this, guid](const common::FileTransferProgressInfo& progress) {
        _queue.push([this, guid, bytes = progress.transferredBytes](bool&, std::uint32_t) {
            onProgress(guid, bytes);
        });
    };
}

void FileTransfers::onProgress(const std::string& guid, std::int64_t bytes) {
    _manager.setTransferProgress(guid, bytes);
    auto& transfer = _transfers.at(guid);
    auto info = _manager.getFileInfo(guid);
    const auto now = Clock::now();
    if (!isOffered(info) || isOver(info) || now - transfer.lastReport < reportPeriod) return;
    transfer.lastReport = now;
    setStatus(guid, Status::InProgress);
}

void FileTransfers::setStatus(const std::string& guid, Status status, const std::string& cancelledBy) {
    auto info = _manager.getFileInfo(guid);
    info.status = status;
    info.cancelledBy = cancelledBy;
    _manager.updateFileInfo(guid, info);
    if (status == Status::Cancelled) _transfers.at(guid).isRunning = false;
    if (isOver(info)) {
        _unsent.remove(guid);
        _unsaved.remove(guid);
    }
    _chat.add({info, false});
}

} // namespace solvane::service
