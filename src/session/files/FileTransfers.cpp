#include "session/files/FileTransfers.h"

#include <algorithm>
#include <utility>

#include "session/MessageComposer.h"
#include "session/ReceivedText.h"

namespace solvane::service {

using namespace SolvaneProtocol::FileTransfer::FileTransferEvents;
using common::FileTransferInfo;
using consent::Right;
using Status = FileTransferInfo::Status;

namespace {

constexpr auto reportPeriod = std::chrono::seconds(1);
// After a cut.
constexpr std::int64_t restMs = 2000;

// A file without a sender counts as the customer's own.
constexpr char unnamedTechnician[] = "Agent";

bool isIncoming(const FileTransferInfo& info) {
    return !info.sender.empty();
}

bool isUnderWay(const FileTransferInfo& info) {
    return info.status == Status::New || info.status == Status::InProgress;
}

// A name from the servers must not lead into another folder or to another drive.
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
                             common::ILogger& logger, const SessionParams& params,
                             const consent::TechnicianRights& rights, common::ISafeStore& safeStore,
                             Send send)
    : _manager(manager),
      _chat(chat),
      _queue(queue),
      _logger(logger),
      _params(params),
      _rights(rights),
      _send(std::move(send)),
      _unsent(safeStore, common::UnreturnedItems::filesKey),
      _unsaved(safeStore, common::UnreturnedItems::downloadsKey) {
    for (const auto& file : _unsent.all()) {
        FileTransferInfo info;
        info.guid = file.id;
        info.path = file.path;
        info.name = file.name;
        info.size = file.size;
        info.transferType = TransferType::Offered;
        info.status = Status::New;
        addOwn(info, file.user);
    }
}

// -- What happens

FileTransfers::Transfer& FileTransfers::addOwn(const FileTransferInfo& file, const std::string& owner) {
    auto& transfer = _transfers[file.guid];
    transfer.info = file;
    transfer.owner = owner;
    transfer.isOurs = true;
    _chat.keepFor(owner, file.guid);
    _chat.add({file, false});
    return transfer;
}

void FileTransfers::offer(const FileTransferInfo& file) {
    auto& transfer = addOwn(file, file.isFetched() ? std::string() : _rights.customer());
    // Not kept for the next process when the technician has asked for them: they may be thousands, and can be
    // asked for again.
    if (!file.isFetched()) {
        _unsent.add({file.guid, file.name, true, file.path, {}, file.size, 0, transfer.owner});
        _unsent.keep();
    }
    if (file.problem != Problem::None) enter(transfer, Status::Failed, file.problem);
    goOn(transfer);
}

void FileTransfers::download(const std::string& guid, const Place& place) {
    const auto found = _transfers.find(guid);
    if (found == _transfers.end() || !isIncoming(found->second.info) ||
        found->second.info.status != Status::New)
        return _logger.warning("There is no file to download with this guid: %s", guid.c_str());
    auto& transfer = found->second;
    transfer.place = place;
    transfer.owner = _rights.customer();
    transfer.told.erase(FileTransferEvent::FileDownloadStarted);
    _unsaved.remove(guid);
    _unsaved.add({guid,
                  transfer.info.name,
                  true,
                  place.path,
                  {},
                  transfer.info.size,
                  place.replacedTime,
                  transfer.owner});
    _unsaved.keep();
    enter(transfer, Status::InProgress, Problem::OnHold);
    goOn(transfer);
}

void FileTransfers::cancel(const std::string& guid) {
    const auto found = _transfers.find(guid);
    if (found == _transfers.end() || !isUnderWay(found->second.info)) return;
    enter(found->second, Status::Cancelled);
    goOn(found->second);
}

void FileTransfers::addOffered(const FileOffered& offered, const std::string& technician, std::int64_t time,
                               bool isHistory) {
    constexpr std::int64_t kibibyte = 1024;
    // Longer than any real name, since a name that is cut loses its extension.
    constexpr std::size_t longestFileName = 1000;
    FileTransferInfo info;
    info.transferType = TransferType::Offered;
    info.guid = beginningOf(offered.guid());
    info.name = info.path = fileName(beginningOf(offered.name(), longestFileName));
    info.size = offered.size_kib() * kibibyte;
    // The technician may have fetched the file from the process before this one.
    if (const auto* const shown = _chat.findFile(info.guid)) info.transferType = shown->transferType;
    info.status = Status::New;
    info.time = time;
    const bool isTechnicians = offered.party() == FileTransferParty::Technician;
    info.isAutoDownload = offered.auto_download();
    if (isTechnicians) info.sender = technician;
    auto& transfer = _transfers[info.guid];
    transfer.info = info;
    _chat.add({info, isHistory});
    // The customer has taken a file of one size. Another file under the same id is not what they have taken.
    const auto* const taken = _unsaved.find(info.guid);
    if (!isTechnicians || !taken || taken->size != info.size) return;
    transfer.place = {taken->path, taken->replacedTime};
    transfer.owner = taken->user;
    enter(transfer, Status::InProgress, Problem::OnHold);
}

void FileTransfers::onEvent(const FileTransferEventPayload& event, const std::string& technician,
                            std::int64_t time, bool isHistory) {
    const auto guid = guidOf(event);
    if (guid.empty()) return _logger.warning("Empty file guid received with file transfer event.");
    const auto& name = technician.empty() ? unnamedTechnician : technician;
    if (const auto* const offered = event.event_as_FileOffered(); offered && !_transfers.count(guid))
        addOffered(*offered, name, time, isHistory);
    const auto found = _transfers.find(guid);
    if (found == _transfers.end()) return;
    auto& transfer = found->second;
    const auto& info = transfer.info;
    transfer.told.insert(event.event_type());
    if (!transfer.known.insert(event.event_type()).second) return;

    switch (event.event_type()) {
        case FileTransferEvent::FileUploaded:
            // A technician's file is only on the servers by then, and the customer still has to take it.
            if (!isIncoming(info) && isUnderWay(info)) enter(transfer, Status::Finished);
            break;
        case FileTransferEvent::FileTransferCancelled: {
            const bool isTechnicians =
                event.event_as_FileTransferCancelled()->party() == FileTransferParty::Technician;
            // A file that the customer has received stays received. But this client itself reports a file as
            // cancelled when the disk has not taken it.
            const bool isHere = isIncoming(info) && isTechnicians;
            if (isUnderWay(info) || (info.status == Status::Finished && !isHere))
                enter(transfer, Status::Cancelled, Problem::None, isTechnicians ? name : std::string());
            break;
        }
        case FileTransferEvent::FileTransferFinished:
            // The servers have sent all bytes. Whether the file is saved, only this client knows.
            if (info.status == Status::New && info.problem == Problem::None)
                enter(transfer, Status::Finished);
            break;
        default:
            break;
    }
    if (_isHeard) goOn(transfer);
}

void FileTransfers::setHeard(bool isHeard) {
    _isHeard = isHeard;
    // The last message may have been lost with the link. The servers tell at the next connection what they
    // know.
    for (auto& [guid, transfer] : _transfers)
        if (!isHeard) transfer.told = transfer.known;
    goOn();
}

bool FileTransfers::loseUnfinished() {
    bool isAnyLost = false;
    for (auto& [guid, transfer] : _transfers) {
        if (!isUnderWay(transfer.info)) continue;
        enter(transfer, Status::Failed, Problem::Lost);
        isAnyLost = true;
    }
    return isAnyLost;
}

void FileTransfers::onProgress(Transfer& transfer, std::int64_t bytes) {
    if (transfer.work != Work::Running) return;
    auto& info = transfer.info;
    const bool wasCut = std::exchange(info.problem, Problem::None) != Problem::None;
    info.progress = std::max(bytes, info.progress);
    const auto now = std::chrono::steady_clock::now();
    if (!wasCut && now - transfer.lastReport < reportPeriod) return;
    transfer.lastReport = now;
    _chat.add({info, false});
}

void FileTransfers::onEnd(Transfer& transfer, Problem problem, const std::string& path) {
    if (transfer.work != Work::Running) return;
    auto& info = transfer.info;
    const bool isOfPlace = problem == Problem::NoRoom || problem == Problem::NotWritable;
    if (problem == Problem::Cut) {
        transfer.work = Work::Resting;
        enter(transfer, Status::InProgress, problem);
        _queue.push(
            [this, &transfer] {
                if (transfer.work == Work::Resting) transfer.work = Work::None;
                goOn(transfer);
            },
            restMs);
    } else if (problem != Problem::None) {
        // When the customer has chosen the place, they may choose another one.
        enter(transfer, isOfPlace && !info.isAutoDownload ? Status::New : Status::Failed, problem);
    } else if (isIncoming(info)) {
        // The file may have got another name on the disk.
        info.path = path;
        enter(transfer, Status::Finished);
    } else {
        transfer.work = Work::Uploaded;
    }
    goOn(transfer);
}

// -- What follows

void FileTransfers::goOn() {
    for (auto& [guid, transfer] : _transfers) goOn(transfer);
}

void FileTransfers::goOn(Transfer& transfer) {
    const auto& info = transfer.info;
    if (isUnderWay(info)) {
        const auto answer = mayMove(transfer);
        const bool isMoving = transfer.work == Work::Running || transfer.work == Work::Resting;
        if (!isIncoming(info) && !transfer.isOurs) {
            // The file's process has ended, and with it the transfer.
            if (_isHeard) enter(transfer, Status::Failed, Problem::Lost);
        } else if (answer == Answer::Refuse) {
            enter(transfer, Status::Cancelled);
        } else if (answer == Answer::Hold && isMoving) {
            enter(transfer, Status::InProgress, Problem::OnHold);
        } else if (answer == Answer::Yes && isReady(transfer)) {
            start(transfer);
        }
    }
    if (_isHeard) tellServers(transfer);
}

FileTransfers::Answer FileTransfers::mayMove(const Transfer& transfer) const {
    const auto& info = transfer.info;
    // The client's logs need no consent to see the customer's files.
    const bool isLog = info.transferType == TransferType::LogFile;
    if (info.isFetched()) return _rights.mayGoOn(isLog ? Right::AskCustomer : Right::ReadFiles);
    // Another user may have other rights to the file.
    if (!transfer.owner.empty() && transfer.owner != _rights.customer()) return Answer::Hold;
    // A file that the customer sends or takes is theirs to decide. One that comes by itself waits while they
    // pause.
    const bool isCustomers = !isIncoming(info) || !info.isAutoDownload;
    return isCustomers || _rights.mayGoOn(Right::Change) == Answer::Yes ? Answer::Yes : Answer::Hold;
}

bool FileTransfers::isReady(const Transfer& transfer) const {
    if (transfer.work != Work::None) return false;
    const bool isWanted = transfer.info.status == Status::InProgress;
    return isIncoming(transfer.info)
               ? isWanted && (_isHeard || transfer.told.count(FileTransferEvent::FileDownloadStarted))
               : (_isHeard || isWanted) && transfer.known.count(FileTransferEvent::FileOffered);
}

void FileTransfers::start(Transfer& transfer) {
    const auto onProgress = [this, &transfer](const common::FileTransferProgressInfo& progress) {
        _queue.push(
            [this, &transfer, bytes = progress.transferredBytes] { this->onProgress(transfer, bytes); });
    };
    const auto onEnd = [this, &transfer](Problem problem, const std::string& path) {
        this->onEnd(transfer, problem, path);
    };
    // After a cut, the customer first reads that the file goes on when bytes move.
    if (transfer.info.problem != Problem::Cut) enter(transfer, Status::InProgress);
    transfer.work = Work::Running;
    if (isIncoming(transfer.info))
        _manager.downloadFile(transfer.info, transfer.place, onEnd, onProgress);
    else
        _manager.uploadFile(transfer.info, onEnd, onProgress);
}

void FileTransfers::tellServers(Transfer& transfer) {
    using namespace messagecomposer;
    const auto& info = transfer.info;
    const auto isNews = [&](FileTransferEvent event) { return transfer.told.insert(event).second; };
    if (!isIncoming(info)) {
        // The servers need not hear of a file that was cancelled before it was offered.
        if (info.status == Status::Cancelled && !transfer.told.count(FileTransferEvent::FileOffered)) return;
        if (isNews(FileTransferEvent::FileOffered)) _send(ComposeFileOffered(_params.getSessionId(), info));
    }
    if (info.status == Status::Cancelled || info.status == Status::Failed) {
        if (isNews(FileTransferEvent::FileTransferCancelled))
            _send(ComposeFileTransferCancelled(_params.getSessionId(), info.guid));
    } else if (transfer.work == Work::Uploaded) {
        if (isNews(FileTransferEvent::FileUploaded))
            _send(ComposeFileUploaded(_params.getSessionId(), info.guid));
    } else if (isIncoming(info) && transfer.work == Work::Running) {
        if (isNews(FileTransferEvent::FileDownloadStarted))
            _send(ComposeFileDownloadStarted(_params.getSessionId(), info.guid));
    }
}

void FileTransfers::enter(Transfer& transfer, Status status, Problem problem,
                          const std::string& cancelledBy) {
    auto& info = transfer.info;
    info.status = status;
    info.problem = problem;
    info.cancelledBy = cancelledBy;
    if (status != Status::InProgress || problem == Problem::OnHold) {
        _manager.stopTransfer(info.guid);
        transfer.work = Work::None;
    }
    if (!isUnderWay(info)) {
        _unsent.remove(info.guid);
        _unsaved.remove(info.guid);
    }
    _chat.add({info, false});
}

} // namespace solvane::service
