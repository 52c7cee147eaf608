#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <set>
#include <string>

#include "common/logging/ILogger.h"
#include "common/tasks/ITaskQueue.h"
#include "connection/IConnectionController.h"
#include "session/ChatLog.h"
#include "session/SessionParams.h"
#include "session/files/IFileManager.h"
#include "session/protocol/backend_generated.h"
#include "system/UnreturnedItems.h"

namespace solvane::service {

// The files that the two sides of a session send each other. The service's events and the customer's clicks
// come together here, and lead to transfers, to messages to the service, and to what the customer sees in the
// chat.
//
// Transfers have connections of their own and go on while the session's link is away. Each acceptance brings
// all that the service knows; what it doesn't know yet is said then, once.
class FileTransfers {
public:
    using FileTransferInfo = common::FileTransferInfo;
    using FileTransferEvent = SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferEvent;
    using FileTransferEventPayload =
        SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferEventPayload;
    using Send = std::function<void(const common::Bytes& message)>;

    // All must outlive the object, and no transfer may run any more when it goes.
    FileTransfers(IFileManager& manager, ChatLog& chat, common::ITaskQueue& queue, common::ILogger& logger,
                  const ISessionParams& params, common::ISafeStore& safeStore, Send send);

    // A file of the customer's that has been prepared. It waits for the technician.
    void offer(const FileTransferInfo& file);
    // The customer takes a file. That waits for the technician too.
    void download(const std::string& guid, const std::string& target);
    void cancel(const std::string& guid);
    // Those that the technician has asked for, and does not have yet.
    void cancelRequested();

    // What the service tells, live or once more. The time is in milliseconds since 1970.
    void onEvent(const FileTransferEventPayload& event, const std::string& technician, std::int64_t time,
                 bool isHistory);

    // The service listens, and has told all that it knows.
    void onAccepted();
    void onLinkLost();
    void setTechnicianHere(bool isHere);

private:
    using Status = FileTransferInfo::Status;
    using Clock = std::chrono::steady_clock;

    struct Transfer {
        // What has come of it: on this side, in what was said over this link, and by the service's account.
        std::set<FileTransferEvent> done;
        std::set<FileTransferEvent> told;
        std::set<FileTransferEvent> known;
        // Prepared by this client. No other file may leave the computer.
        bool isOurs = false;
        // Where the customer wants it, until it is on its way there.
        std::string target;
        bool isRunning = false;
        Clock::time_point lastReport;
    };

    void addOffered(const SolvaneProtocol::FileTransfer::FileTransferEvents::FileOffered& offered,
                    const std::string& technician, std::int64_t time, bool isHistory);
    void offerLost();
    void goOnWithAll();
    void goOn(const std::string& guid);
    bool hasDied(const Transfer& transfer, const FileTransferInfo& info) const;
    void startUpload(const std::string& guid, Transfer& transfer);
    void startDownload(const std::string& guid, Transfer& transfer);
    void fail(const std::string& guid);
    void tellService(const std::string& guid, Transfer& transfer);
    IFileManager::ProgressHandler progressHandler(const std::string& guid);
    void onProgress(const std::string& guid, std::int64_t bytes);
    void setStatus(const std::string& guid, Status status, const std::string& cancelledBy = {});

    IFileManager& _manager;
    ChatLog& _chat;
    common::ITaskQueue& _queue;
    common::ILogger& _logger;
    const ISessionParams& _params;
    const Send _send;
    std::map<std::string, Transfer> _transfers;
    // The customer's files until the service has them, and the technician's until they are where the customer
    // wants them. The next process goes on with them.
    common::UnreturnedItems _unsent;
    common::UnreturnedItems _unsaved;
    bool _isAccepted = false;
    bool _isTechnicianHere = false;
};

} // namespace solvane::service
