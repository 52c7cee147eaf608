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

// The files that the customer and the technician send each other. Whatever happens to a file is noted in its
// transfer; then goOn looks at that and at the gate, and does what follows.
//
// Transfers have connections of their own and go on while the session's link is away.
class FileTransfers {
public:
    using FileTransferInfo = common::FileTransferInfo;
    using FileTransferEvent = SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferEvent;
    using FileTransferEventPayload =
        SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferEventPayload;
    using Place = IFileManager::Place;
    using Send = std::function<void(const common::Bytes& message)>;

    // All must outlive the object, and no transfer may run any more when it goes.
    FileTransfers(IFileManager& manager, ChatLog& chat, common::ITaskQueue& queue, common::ILogger& logger,
                  const ISessionParams& params, const consent::TechnicianRights& rights,
                  common::ISafeStore& safeStore, Send send);

    // A file of the customer's that has been prepared: they send it, or the technician has asked for it.
    void offer(const FileTransferInfo& file);
    // The customer takes a file of the technician's.
    void download(const std::string& guid, const Place& place);
    void cancel(const std::string& guid);
    // What the service tells, live or once more. The time is in milliseconds since 1970.
    void onEvent(const FileTransferEventPayload& event, const std::string& technician, std::int64_t time,
                 bool isHistory);
    // The technician is there, and the service has told all that it knows. Files are offered and begun then.
    void setHeard(bool isHeard);
    // The rights have changed.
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
        // The user who has named that place, or the file. Empty for a technician's wish.
        std::string owner;
        // Prepared by this client. No other file may leave the computer.
        bool isOurs = false;
        Work work = Work::None;
        // What the service has said itself, and what it has been told over this link besides.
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
    void tellService(Transfer& transfer);
    void enter(Transfer& transfer, Status status, Problem problem = Problem::None,
               const std::string& cancelledBy = {});

    void onProgress(Transfer& transfer, std::int64_t bytes);
    void onEnd(Transfer& transfer, Problem problem, const std::string& path);

    IFileManager& _manager;
    ChatLog& _chat;
    common::ITaskQueue& _queue;
    common::ILogger& _logger;
    const ISessionParams& _params;
    const consent::TechnicianRights& _rights;
    const Send _send;
    // They stay, and so do their addresses.
    std::map<std::string, Transfer> _transfers;
    // The customer's files until the service has them, and the technician's until they are where the customer
    // wants them. The next process goes on with them.
    common::UnreturnedItems _unsent;
    common::UnreturnedItems _unsaved;
    bool _isHeard = false;
};

} // namespace solvane::service
