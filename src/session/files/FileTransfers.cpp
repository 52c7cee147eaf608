#include "session/files/FileTransfers.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "session/MessageComposer.h"
#include "session/ReceivedText.h"

namespace solvane::service {

using namespace SolvaneProtocol::FileTransfer::FileTransferEvents;
using common::FileTransferInfo;
using Status = FileTransferInfo::Status;

namespace {

using Stage = FileTransfers::Stage;
using Problem = common::FileProblem;

// How the customer sees each stage, and what the service has to hear by then: of the customer's file, and of
// the technician's. A failure is a cancellation with a reason there.
constexpr struct {
    Stage stage;
    Status shown;
    FileTransferEvent outgoing;
    FileTransferEvent incoming;
} stages[] = {
    {Stage::Waiting, Status::New, FileTransferEvent::FileOffered, FileTransferEvent::FileDownloadStarted},
    {Stage::Moving, Status::InProgress, FileTransferEvent::FileOffered,
     FileTransferEvent::FileDownloadStarted},
    {Stage::Sent, Status::InProgress, FileTransferEvent::FileUploaded, FileTransferEvent::NONE},
    {Stage::Arrived, Status::Finished, FileTransferEvent::NONE, FileTransferEvent::NONE},
    {Stage::Cancelled, Status::Cancelled, FileTransferEvent::FileTransferCancelled,
     FileTransferEvent::FileTransferCancelled},
    {Stage::Failed, Status::Failed, FileTransferEvent::FileTransferCancelled,
     FileTransferEvent::FileTransferCancelled},
};

// Where each problem leads.
constexpr struct {
    Problem problem;
    Stage next;
} problems[] = {
    {Problem::Unreadable, Stage::Failed},   {Problem::Changed, Stage::Failed},
    {Problem::Lost, Stage::Failed},         {Problem::NoRoom, Stage::Waiting},
    {Problem::NotWritable, Stage::Waiting}, {Problem::Cut, Stage::Moving},
};

constexpr auto reportPeriod = std::chrono::seconds(1);
constexpr std::int64_t restMs = 500;
constexpr std::int64_t longestRestMs = 10'000;
constexpr std::int64_t longestWithoutWindowsMs = 10'000;

// The customer has refused one of the technician's, and takes all that come then themselves: also in the next
// process.
constexpr char refusedKey[] = "HasRefusedFile";

// Without a sender, a file counts as the customer's own.
constexpr char unnamedTechnician[] = "Agent";

const auto& rowOf(Stage stage) {
    return *std::find_if(std::begin(stages), std::end(stages),
                         [stage](const auto& row) { return row.stage == stage; });
}

bool isIncoming(const FileTransferInfo& info) {
    return !info.sender.empty();
}

bool isOver(Stage stage) {
    return stage >= Stage::Arrived;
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
                             const consent::TechnicianRights& rights, common::ISafeStore& safeStore,
                             Send send)
    : _manager(manager),
      _chat(chat),
      _queue(queue),
      _logger(logger),
      _params(params),
      _rights(rights),
      _safeStore(safeStore),
      _send(std::move(send)),
      _unsent(safeStore, common::UnreturnedItems::filesKey),
      _unsaved(safeStore, common::UnreturnedItems::downloadsKey) {}

// -- What the customer does

void FileTransfers::offer(const FileTransferInfo& file) {
    if (file.isFetched() && isFetchingRefused(file))
        return _logger.warning("The customer does not want this file to be fetched: %s", file.guid.c_str());
    auto& transfer = _transfers[file.guid];
    transfer.info = file;
    transfer.isOurs = true;
    // A technician may ask for thousands, and asks again.
    if (!file.isFetched()) {
        if (const auto* const known = _unsent.find(file.guid)) transfer.info.recipient = known->recipient;
        _unsent.remove(file.guid);
        transfer.owner = _rights.customer();
        _unsent.add({file.guid,
                     file.name,
                     true,
                     file.path,
                     {},
                     file.size,
                     false,
                     transfer.owner,
                     transfer.info.recipient});
        _unsent.keep();
        _chat.keepFor(_rights.customer(), file.guid);
    }
    _chat.add({file, false});
    if (file.problem != Problem::None) return enter(transfer, Stage::Failed, file.problem);
    goOn(transfer);
}

// In the chat: perhaps only the process before this one has heard of it, and the service tells of it once
// more.
std::optional<FileTransferInfo> FileTransfers::findShown(const std::string& guid) const {
    for (auto& file : _chat.files())
        if (file.guid == guid) return std::move(file);
    return std::nullopt;
}

void FileTransfers::download(const std::string& guid, const Place& place) {
    const auto file = findShown(guid);
    const auto found = _transfers.find(guid);
    if (!file || !isIncoming(*file) || (found != _transfers.end() && found->second.stage != Stage::Waiting))
        return _logger.warning("There is no file to download with this guid: %s", guid.c_str());
    // By now it is for the customer to take.
    if (place.isAutomatic && !file->isAutoDownload) return;
    _unsaved.remove(guid);
    _unsaved.add({guid,
                  file->name,
                  true,
                  place.path,
                  {},
                  file->size,
                  place.mayReplace,
                  _rights.customer(),
                  file->isAutoDownload ? file->sender : std::string()});
    _unsaved.keep();
    if (found == _transfers.end()) return;
    found->second.place = place;
    found->second.owner = _rights.customer();
    enter(found->second, Stage::Moving,
          _isTechnicianHere ? Problem::None
          : _isAccepted     ? Problem::OnHold
                            : Problem::Cut);
}

bool FileTransfers::cancel(const std::string& guid) {
    if (_transfers.count(guid) == 0) {
        using Status = FileTransferInfo::Status;
        const auto file = findShown(guid);
        if (!file || (file->status != Status::New && file->status != Status::InProgress)) return false;
        auto& transfer = _transfers[guid];
        transfer.info = *file;
        transfer.isOurs = !isIncoming(*file);
    }
    auto& transfer = _transfers.at(guid);
    if (isIncoming(transfer.info)) _safeStore.setValue(refusedKey, "1");
    if (!isOver(transfer.stage)) enter(transfer, Stage::Cancelled);
    return transfer.info.isFetched();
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
    if (found == _transfers.end()) return;
    auto& transfer = found->second;
    if (const auto* const started = event.event_as_FileDownloadStarted())
        transfer.toldPlace = static_cast<Problem>(started->problem());
    if (!transfer.known.insert(event.event_type()).second) return;

    const auto stage = transfer.stage;
    const bool isTheirs = isIncoming(transfer.info);
    switch (event.event_type()) {
        case FileTransferEvent::FileUploaded:
            // The technician's file waits there for the customer.
            if (!isTheirs && !isOver(stage)) enter(transfer, Stage::Arrived);
            break;
        case FileTransferEvent::FileTransferCancelled: {
            const auto& cancelled = *event.event_as_FileTransferCancelled();
            const bool isTechnicians = cancelled.party() == FileTransferParty::Technician;
            // What has been received is here, and what has failed has failed. But this client also says it of
            // a file that the service has sent and the disk has not taken.
            if (isOver(stage) && (stage != Stage::Arrived || (isTheirs && isTechnicians))) break;
            const auto problem = static_cast<Problem>(cancelled.problem());
            enter(transfer, problem == Problem::None ? Stage::Cancelled : Stage::Failed, problem,
                  isTechnicians ? name : std::string());
            break;
        }
        case FileTransferEvent::FileTransferFinished:
            // All bytes have left the service. While this side has them in hand, its own end counts.
            if (stage != Stage::Waiting) break;
            // The technician reads that the customer has it.
            if (transfer.info.problem == Problem::None)
                enter(transfer, Stage::Arrived);
            else
                enter(transfer, Stage::Failed, transfer.info.problem);
            break;
        default:
            break;
    }
    goOn(transfer);
}

void FileTransfers::addOffered(const FileOffered& offered, const std::string& technician, std::int64_t time,
                               bool isHistory) {
    constexpr std::int64_t kibibyte = 1024;
    // Its end says what it is.
    constexpr std::size_t longestFileName = 1000;
    FileTransferInfo info;
    info.isAutoDownload = false;
    info.guid = beginningOf(offered.guid());
    info.name = info.path = fileName(beginningOf(offered.name(), longestFileName));
    info.size = offered.size_kib() * kibibyte;
    info.transferType = static_cast<std::int32_t>(TransferType::Offered);
    info.status = Status::New;
    info.time = time;
    auto& transfer = _transfers[info.guid];
    if (offered.party() == FileTransferParty::Technician) {
        info.sender = technician;
        info.isAutoDownload = offered.auto_download() && !isForCustomerToTake();
        // The customer has taken one of that size, and not whatever is offered under its id now; or nobody
        // had to.
        if (const auto* const taken = _unsaved.find(info.guid);
            taken && taken->size == info.size && (taken->recipient.empty() || info.isAutoDownload)) {
            transfer.place = {taken->path, taken->mayReplace};
            transfer.owner = taken->user;
        }
    } else if (const auto* const ours = _unsent.find(info.guid)) {
        transfer.isOurs = true;
        transfer.owner = ours->user;
        info.recipient = ours->recipient;
        info.path = ours->path;
        info.size = ours->size;
    }
    transfer.info = info;
    _chat.add({info, isHistory});
    if (!transfer.place.path.empty()) enter(transfer, Stage::Moving, Problem::OnHold);
}

void FileTransfers::onRightsChanged() {
    const bool areWindowsThere = !_rights.stands(consent::Obstacle::NoWindows);
    _areWindowsAway &= !areWindowsThere;
    if (_isAccepted && _offeredFor != _rights.customer()) offerLost();
    goOnWithAll();
    if (areWindowsThere || std::exchange(_areWindowsAwaited, true)) return;
    _queue.push(
        [this] {
            _areWindowsAwaited = false;
            _areWindowsAway = _rights.stands(consent::Obstacle::NoWindows);
            goOnWithAll();
        },
        longestWithoutWindowsMs);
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

// What the process before this one has taken, and the service has not heard of. Who has sent it may be still
// to sign in.
void FileTransfers::offerLost() {
    _offeredFor = _rights.customer();
    const auto unsent = _unsent.all();
    for (const auto& file : unsent) {
        if (_transfers.count(file.id) || !isHere(file.user)) continue;
        _manager.prepareFileTransfer(file.path, TransferType::Offered,
                                     [this, guid = file.id](FileTransferInfo info) {
                                         // The customer sees it under this one.
                                         info.guid = guid;
                                         if (!_transfers.count(guid)) offer(info);
                                     });
    }
}

void FileTransfers::goOnWithAll() {
    for (auto& [guid, transfer] : _transfers) goOn(transfer);
}

bool FileTransfers::isTechnicianBarred() const {
    return _rights.isRefused() || _rights.stands(consent::Obstacle::Asked);
}

// Who sits there, and is asked, says whether they want it, and where.
bool FileTransfers::isForCustomerToTake() const {
    const bool isCustomerAsked = !_rights.asker().empty() && !_rights.customer().empty();
    return _params.hasCustomer() || _safeStore.hasValue(refusedKey) || isCustomerAsked ||
           isTechnicianBarred();
}

bool FileTransfers::isForTechnician(const Transfer& transfer) const {
    return transfer.info.isFetched() || transfer.info.recipient == _rights.technician() ||
           !isTechnicianBarred();
}

// The client's own logs are none of the customer's files.
bool FileTransfers::needsFilesYes(const FileTransferInfo& info) const {
    return info.transferType == static_cast<std::int32_t>(TransferType::Requested);
}

// A lost link alone stops none, nor does a technician who asks once more.
bool FileTransfers::isFetchingRefused(const FileTransferInfo& info) const {
    return isTechnicianBarred() ||
           (needsFilesYes(info) && _rights.stands(consent::Obstacle::FilesNotAllowed) &&
            !_rights.stands(consent::Obstacle::QuestionOpen));
}

void FileTransfers::goOn(Transfer& transfer) {
    if (transfer.info.isFetched() && isFetchingRefused(transfer.info) && !isOver(transfer.stage))
        return enter(transfer, Stage::Cancelled);
    // Nobody has let in its sender with whoever helps by now.
    const bool isLeftBehind = isIncoming(transfer.info) && transfer.info.isAutoDownload &&
                              transfer.info.sender != _rights.technician() && isForCustomerToTake();
    if (isLeftBehind && !isOver(transfer.stage)) {
        transfer.info.isAutoDownload = false;
        return enter(transfer, Stage::Waiting);
    }
    if (transfer.isRunning && isHeld(transfer)) {
        transfer.isRunning = false;
        _manager.stopTransfer(transfer.info.guid);
        transfer.info.problem = Problem::OnHold;
        show(transfer);
    }
    if (!_isAccepted) return;
    const bool isAbandoned = !isIncoming(transfer.info) && !transfer.isOurs && !isOver(transfer.stage);
    if (isAbandoned) {
        _logger.warning("A file transfer has ended with the process that had it: %s",
                        transfer.info.guid.c_str());
        return enter(transfer, Stage::Failed, Problem::Lost);
    }
    if (mayStart(transfer)) start(transfer);
    tellService(transfer);
}

// The technician's doing: a pause or a question holds it also on its way, until the customer goes on, and so
// do windows that are away, without which nobody could stop it. Who helps by now may not be who has fetched
// it.
bool FileTransfers::isHeld(const Transfer& transfer) const {
    const auto& info = transfer.info;
    const bool isTechnicians = isIncoming(info) ? info.isAutoDownload : info.isFetched();
    if (!isTechnicians) return !isIncoming(info) && !isForTechnician(transfer);
    return isTechnicianBarred() || _areWindowsAway ||
           (needsFilesYes(info) && _rights.stands(consent::Obstacle::FilesNotAllowed));
}

bool FileTransfers::mayStart(const Transfer& transfer) const {
    if (transfer.isRunning || !isHere(transfer.owner) || isHeld(transfer)) return false;
    if (isIncoming(transfer.info))
        return transfer.stage == Stage::Moving && _isTechnicianHere &&
               (!transfer.info.isAutoDownload || _rights.may(consent::Right::Change));
    return (transfer.stage == Stage::Waiting || transfer.stage == Stage::Moving) &&
           transfer.known.count(FileTransferEvent::FileOffered) &&
           (!needsFilesYes(transfer.info) || _rights.may(consent::Right::ReadFiles));
}

void FileTransfers::start(Transfer& transfer) {
    transfer.isRunning = true;
    ++transfer.starts;
    const auto onProgress = [this, &transfer](const common::FileTransferProgressInfo& progress) {
        _queue.push(
            [this, &transfer, bytes = progress.transferredBytes] { this->onProgress(transfer, bytes); });
    };
    const auto onEnd = [this, &transfer](Problem problem, const std::string& path) {
        this->onEnd(transfer, problem, path);
    };
    if (isIncoming(transfer.info)) {
        _manager.downloadFile(transfer.info, transfer.place, onEnd, onProgress);
    } else {
        _manager.uploadFile(transfer.info, onEnd, onProgress);
    }
    if (transfer.rests == 0) enter(transfer, Stage::Moving);
}

void FileTransfers::onEnd(Transfer& transfer, Problem problem, const std::string& path) {
    if (!transfer.isRunning) return;
    const bool isTheirs = isIncoming(transfer.info);
    if (problem == Problem::None) {
        // It may have got another name.
        if (isTheirs) transfer.info.path = path;
        return enter(transfer, isTheirs ? Stage::Arrived : Stage::Sent);
    }
    const auto next = std::find_if(std::begin(problems), std::end(problems), [problem](const auto& row) {
                          return row.problem == problem;
                      })->next;
    if (next == Stage::Moving) return rest(transfer);
    // The technician reads that the customer has it, or nobody is there to choose another place.
    const bool isTooLate =
        transfer.known.count(FileTransferEvent::FileTransferFinished) > 0 || transfer.info.isAutoDownload;
    enter(transfer, isTooLate ? Stage::Failed : next, problem);
}

void FileTransfers::rest(Transfer& transfer) {
    const auto pause = std::min(restMs << std::min(transfer.rests++, 10), longestRestMs);
    if (transfer.info.problem != Problem::Cut) enter(transfer, Stage::Moving, Problem::Cut);
    _queue.push(
        [this, &transfer, number = transfer.starts] {
            if (!transfer.isRunning || transfer.starts != number) return;
            transfer.isRunning = isHere(transfer.owner);
            if (transfer.isRunning) start(transfer);
        },
        pause);
}

void FileTransfers::onProgress(Transfer& transfer, std::int64_t bytes) {
    if (transfer.stage != Stage::Moving || !transfer.isRunning) return;
    const bool wasCut = std::exchange(transfer.info.problem, Problem::None) != Problem::None;
    if (bytes > transfer.info.progress) transfer.rests = 0;
    transfer.info.progress = std::max(bytes, transfer.info.progress);
    const auto now = Clock::now();
    if (!wasCut && now - transfer.lastReport < reportPeriod) return;
    transfer.lastReport = now;
    show(transfer);
}

void FileTransfers::enter(Transfer& transfer, Stage stage, Problem problem, const std::string& cancelledBy) {
    const auto& guid = transfer.info.guid;
    transfer.stage = stage;
    transfer.info.problem = problem;
    transfer.info.cancelledBy = cancelledBy;
    if (stage != Stage::Moving) {
        transfer.isRunning = false;
        transfer.rests = 0;
        _manager.stopTransfer(guid);
        _unsaved.remove(guid);
    }
    if (isOver(stage)) _unsent.remove(guid);
    show(transfer);
    goOn(transfer);
}

void FileTransfers::show(Transfer& transfer) {
    transfer.info.status = rowOf(transfer.stage).shown;
    _chat.add({transfer.info, false});
}

void FileTransfers::tellService(Transfer& transfer) {
    using namespace messagecomposer;
    const auto& info = transfer.info;
    const auto sessionId = _params.getSessionId();
    const auto tell = [&](FileTransferEvent event, const common::Bytes& message) {
        if (transfer.known.count(event) || !transfer.told.insert(event).second) return;
        _send(message);
    };
    const auto& row = rowOf(transfer.stage);
    if (transfer.isOurs && !transfer.known.count(FileTransferEvent::FileOffered) &&
        !transfer.told.count(FileTransferEvent::FileOffered)) {
        // One that is cancelled before anybody has seen it was never there.
        if (!_isTechnicianHere || transfer.stage == Stage::Cancelled || !isForTechnician(transfer)) return;
        if (transfer.info.recipient.empty()) transfer.info.recipient = _rights.technician();
        auto offered = info;
        // The technician saves it without asking anybody.
        offered.isAutoDownload = true;
        tell(FileTransferEvent::FileOffered, ComposeFileOffered(sessionId, offered));
    }
    switch (isIncoming(info) ? row.incoming : row.outgoing) {
        case FileTransferEvent::FileUploaded:
            return tell(FileTransferEvent::FileUploaded, ComposeFileUploaded(sessionId, info.guid));
        case FileTransferEvent::FileDownloadStarted: {
            // A place that was no good, or nothing.
            const auto problem = transfer.stage == Stage::Waiting ? info.problem : Problem::None;
            if (!transfer.isRunning && problem == Problem::None) return;
            if (std::exchange(transfer.toldPlace, problem) != problem) {
                transfer.known.erase(FileTransferEvent::FileDownloadStarted);
                transfer.told.erase(FileTransferEvent::FileDownloadStarted);
            }
            return tell(FileTransferEvent::FileDownloadStarted,
                        ComposeFileDownloadStarted(sessionId, info.guid, problem));
        }
        case FileTransferEvent::FileTransferCancelled:
            return tell(FileTransferEvent::FileTransferCancelled,
                        ComposeFileTransferCancelled(sessionId, info.guid, info.problem));
        default:
            return;
    }
}

} // namespace solvane::service
