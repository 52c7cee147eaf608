#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <optional>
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

// The files that the two sides of a session send each other. A file that has been promised arrives, or both
// sides read why not: the tables at the top of the .cpp say what follows from what.
//
// Transfers have connections of their own and go on while the session's link is away. Each acceptance brings
// all that the service knows; what it doesn't know yet is said then, once.
class FileTransfers {
public:
    using FileTransferInfo = common::FileTransferInfo;
    using FileTransferEvent = SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferEvent;
    using FileTransferEventPayload =
        SolvaneProtocol::FileTransfer::FileTransferEvents::FileTransferEventPayload;
    using Place = IFileManager::Place;
    using Send = std::function<void(const common::Bytes& message)>;

    // Where a file stands on this side.
    enum class Stage {
        // The service has to hear of the customer's file, or the customer to take the technician's.
        Waiting,
        // It moves, or does as soon as it can.
        Moving,
        // The service has the customer's file, and has not said so yet.
        Sent,
        Arrived,
        Cancelled,
        Failed,
    };

    // All must outlive the object, and no transfer may run any more when it goes.
    FileTransfers(IFileManager& manager, ChatLog& chat, common::ITaskQueue& queue, common::ILogger& logger,
                  const ISessionParams& params, const consent::TechnicianRights& rights,
                  common::ISafeStore& safeStore, Send send);

    // A file of the customer's that has been prepared. It waits for the technician.
    void offer(const FileTransferInfo& file);
    // The customer takes a file. That waits for the technician too.
    void download(const std::string& guid, const Place& place);
    // Whether the technician was fetching it, or has it by now.
    bool cancel(const std::string& guid);
    // What the technician has asked for, and does not have yet, stops or goes on.
    void onRightsChanged();

    // What the service tells, live or once more. The time is in milliseconds since 1970.
    void onEvent(const FileTransferEventPayload& event, const std::string& technician, std::int64_t time,
                 bool isHistory);

    // The service listens, and has told all that it knows.
    void onAccepted();
    void onLinkLost();
    void setTechnicianHere(bool isHere);

private:
    using Problem = common::FileProblem;
    using Clock = std::chrono::steady_clock;

    struct Transfer {
        // As the customer sees it.
        FileTransferInfo info;
        Stage stage = Stage::Waiting;
        // Where the customer wants it.
        Place place;
        // The user who has named that place, or the file. It waits for them: whoever signs in next may have
        // other rights there. Empty for a technician's wish.
        std::string owner;
        // What was said over this link, and what the service has said itself.
        std::set<FileTransferEvent> told;
        std::set<FileTransferEvent> known;
        // What is wrong with the place, as the service knows it.
        Problem toldPlace = Problem::None;
        // Prepared by this client. No other file may leave the computer.
        bool isOurs = false;
        // The file manager has it, or will have it again after a rest.
        bool isRunning = false;
        // Since new bytes have moved, and so far.
        int rests = 0;
        int starts = 0;
        Clock::time_point lastReport;
    };

    void addOffered(const SolvaneProtocol::FileTransfer::FileTransferEvents::FileOffered& offered,
                    const std::string& technician, std::int64_t time, bool isHistory);
    std::optional<common::FileTransferInfo> findShown(const std::string& guid) const;
    void offerLost();
    void goOnWithAll();
    // Whoever helps now.
    bool isTechnicianBarred() const;
    bool isForCustomerToTake() const;
    // Whether who has the session may get what the customer sends.
    bool isForTechnician(const Transfer& transfer) const;
    bool needsFilesYes(const FileTransferInfo& info) const;
    bool isFetchingRefused(const FileTransferInfo& info) const;
    void goOn(Transfer& transfer);
    bool isHeld(const Transfer& transfer) const;
    bool mayStart(const Transfer& transfer) const;
    bool isHere(const std::string& owner) const { return owner.empty() || owner == _rights.customer(); }
    void start(Transfer& transfer);
    void onEnd(Transfer& transfer, Problem problem, const std::string& path);
    void rest(Transfer& transfer);
    void onProgress(Transfer& transfer, std::int64_t bytes);
    void enter(Transfer& transfer, Stage stage, Problem problem = Problem::None,
               const std::string& cancelledBy = {});
    void show(Transfer& transfer);
    void tellService(Transfer& transfer);

    // For longer than new ones take.
    bool _areWindowsAway = false;
    bool _areWindowsAwaited = false;
    IFileManager& _manager;
    ChatLog& _chat;
    common::ITaskQueue& _queue;
    common::ILogger& _logger;
    const ISessionParams& _params;
    const consent::TechnicianRights& _rights;
    common::ISafeStore& _safeStore;
    const Send _send;
    // They stay, and so do their addresses.
    std::map<std::string, Transfer> _transfers;
    // The customer's files until the service has them, and the technician's until they are where the customer
    // wants them. The next process goes on with them.
    common::UnreturnedItems _unsent;
    common::UnreturnedItems _unsaved;
    std::string _offeredFor;
    bool _isAccepted = false;
    bool _isTechnicianHere = false;
};

} // namespace solvane::service
