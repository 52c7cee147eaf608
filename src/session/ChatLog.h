#pragma once

#include <map>
#include <string>
#include <unordered_set>
#include <vector>

#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"
#include "system/ISafeStore.h"

namespace solvane::service {

// The session's chat: each line once, by its id, with the files in between. A user reads only the lines that
// came while they were at the computer. What comes while the windows are away waits here for new ones. Lives
// on the main thread, and sends a long chat in parts, so that other tasks get their turn.
class ChatLog {
public:
    using ChatMessage = interprocess::ipcmessages::ChatMessage;
    using SystemMessage = interprocess::ipcmessages::SystemMessage;
    using FileTransferItem = interprocess::ipcmessages::FileTransferItem;

    // All must outlive the object. `store` has the chat of the former process. `answers` has the customer's
    // name, since it has room on a full disk as well.
    ChatLog(interprocess::IIpcController& ipcController, common::ITaskQueue& queue,
            common::ISafeStore& answers, common::ISafeStore& store);

    // The user at the computer, empty with nobody signed in. New lines are for the last user who was there.
    // After a cut, the servers first tell what was missed, and that is for the user from before the cut. So a
    // new user counts only once the link is back.
    void setCustomer(const std::string& user, bool isLinked);
    // The computer's screen goes to another user while the link is there, so the next process gives what it
    // has missed to that user.
    void forgetCustomer() { _answers.removeValue(customerKey); }
    // The user has written or sent this, and another one may be there when the servers return it.
    void keepFor(const std::string& user, const std::string& id);

    // A line that the client writes at this moment.
    static SystemMessage noticeNow(common::SystemMessageType type, common::SystemMessage message,
                                   std::vector<std::string> arguments = {});

    void add(SystemMessage message);
    // Adds a notice of what the technician may do now, unless the last notice that this user can read says
    // the same. Before the first remote access, only a pause is told.
    void tellAccess(common::SystemMessage now, const std::string& technician);
    // A remote access has begun. With `isNews`, the next notice is shown even if it repeats the last one.
    void awaitAccess(bool isNews) {
        _hasAccessBegun = true;
        _isAccessAwaited |= isNews;
    }
    // False for a line that the servers have sent before.
    bool isNew(const ChatMessage& message) const;
    void add(const ChatMessage& message);
    // A new file, or news of one. It waits in the queue as the lines do, and so keeps its place among them.
    void add(const FileTransferItem& item);
    // The file in its latest state. Null when there is none.
    const common::FileTransferInfo* findFile(const std::string& guid) const;

    // New windows get the chat from its beginning.
    void sendHistory();
    // The windows have gone. New ones ask for the chat.
    void stopSending() { _areWindowsThere = false; }
    // For the next process, which may begin without a link to the servers.
    void keep() const;

private:
    using IpcMessage = interprocess::ipcmessages::IpcMessage;
    static constexpr char customerKey[] = "ChatCustomer";

    void load();
    void keepReaders() const;
    // Empty for a line that every user may read.
    std::string readerOf(const IpcMessage& item) const;
    bool isShown(std::size_t place) const;
    void append(IpcMessage item);
    void show(const FileTransferItem& item);
    void send(const IpcMessage& message) const;
    // Sends the lines that the windows don't have yet.
    void goOn();
    bool sendSome();

    interprocess::IIpcController& _ipcController;
    common::ITaskQueue& _queue;
    common::ISafeStore& _answers;
    common::ISafeStore& _store;
    // The user for whom the servers' lines are, and the user who reads the chat now.
    std::string _customer, _reader;
    std::vector<IpcMessage> _items;
    // The user who may read each line, by the line's id.
    std::map<std::string, std::string> _readers;
    // The place of each file among the items.
    std::map<std::string, std::size_t> _files;
    // The ids of the lines that the servers have sent to this process, and of those that only the former
    // process had.
    std::unordered_set<std::string> _heard, _kept;
    std::size_t _size = 0;
    bool _areWindowsThere = false;
    bool _hasAccessBegun = false;
    bool _isAccessAwaited = false;
    bool _isSending = false;
    // The first line that these windows don't have, and the first that no windows have had.
    std::size_t _next = 0, _firstNew = 0;
};

} // namespace solvane::service
