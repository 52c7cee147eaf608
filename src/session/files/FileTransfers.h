#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>

#include "common/logging/ILogger.h"
#include "common/tasks/ITaskQueue.h"
#include "connection/IConnectionController.h"
#include "consent/TechnicianRights.h"
#include "session/ChatLog.h"
#include "session/SessionParams.h"
#include "session/files/IFileManager.h"
#include "session/protocol/backend_generated.h"
#include "system/UnreturnedItems.h"

namespace solvane::service {

// The files that the customer and the technician send each other. Each event is noted in the file's transfer.
// Then goOn looks at the transfer and at the technician's rights, and does what follows.
//
// Transfers have connections of their own, and go on while the session's link is away.
class FileTransfers {
public:
    using FileTransferInfo = common::FileTransferInfo;
    using FileTransferEvent = SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferEvent;
    using FileTransferEventPayload =
        SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferEventPayload;
    using Place = IFileManager::Place;
    using Send = std::function<void(const common::Bytes& message)>;

    // All must outlive the object. It may go only when no transfer runs.
    FileTransfers(IFileManager& manager, ChatLog& chat, common::ITaskQueue& queue, common::ILogger& logger,
                  const SessionParams& params, const consent::TechnicianRights& rights,
                  common::ISafeStore& safeStore, Send send);

    // A file of the customer's that is ready to be sent. The customer sends it, or the technician has asked
    // for it.
    void offer(const FileTransferInfo& file);
    // The customer takes a file of the technician's.
    void download(const std::string& guid, const Place& place);
    void cancel(const std::string& guid);
    // What the servers tell, when it happens or later. The time is in milliseconds since 1970.
    void onEvent(const FileTransferEventPayload& event, const std::string& technician, std::int64_t time,
                 bool isHistory);
    // The technician is there, and the servers have told all that has happened. Only then are files offered
    // and moved.
    void setHeard(bool isHeard);
    // The session is over. Tells the customer which files are lost, and returns whether there are any.
    bool loseUnfinished();
    // To be called when the technician's rights have changed.
    void goOn();

private:
    using Problem = common::FileProblem;
    using Status = FileTransferInfo::Status;
    using Answer = consent::TechnicianRights::Answer;

    // What the file manager has to do with a file.
    enum class Work { None, Running, Resting, Uploaded };

    struct Transfer {
        // As the customer sees it.
        FileTransferInfo info;
        // Where the customer wants it.
        Place place;
        // The user who has chosen the file or its place. Empty when the technician has asked for the file.
        std::string owner;
        // This client has checked the file. No other file may leave the computer.
        bool isOurs = false;
        Work work = Work::None;
        // The events that the servers have told, and those that both sides have told over this link.
        std::set<FileTransferEvent> known;
        std::set<FileTransferEvent> told;
        std::chrono::steady_clock::time_point lastReport;
    };

    Transfer& addOwn(const FileTransferInfo& file, const std::string& owner);
    void addOffered(const SolvaneProtocol::FileTransfer::FileTransferEvents::FileOffered& offered,
                    const std::string& technician, std::int64_t time, bool isHistory);

    void goOn(Transfer& transfer);
    Answer mayMove(const Transfer& transfer) const;
    bool isReady(const Transfer& transfer) const;
    void start(Transfer& transfer);
    void tellServers(Transfer& transfer);
    void enter(Transfer& transfer, Status status, Problem problem = Problem::None,
               const std::string& cancelledBy = {});

    void onProgress(Transfer& transfer, std::int64_t bytes);
    void onEnd(Transfer& transfer, Problem problem, const std::string& path);

    IFileManager& _manager;
    ChatLog& _chat;
    common::ITaskQueue& _queue;
    common::ILogger& _logger;
    const SessionParams& _params;
    const consent::TechnicianRights& _rights;
    const Send _send;
    // None is ever removed, so references stay valid.
    std::map<std::string, Transfer> _transfers;
    // The customer's files that the servers don't have yet, and the technician's files that are not saved
    // yet. The next process goes on with them.
    common::UnreturnedItems _unsent;
    common::UnreturnedItems _unsaved;
    bool _isHeard = false;
};

} // namespace solvane::service
