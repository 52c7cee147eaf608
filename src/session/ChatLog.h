#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <unordered_set>
#include <vector>

#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"
#include "system/ISafeStore.h"

namespace solvane::service {

// The session's chat as the customer sees it, in one list: every line once, by its id, and the files in
// between. What somebody else has said or sent, who was signed in before, is not shown. The windows are told
// from the list alone, so what comes while they are away waits in its place.
// Lives on the main thread, and lets other tasks in between many lines.
class ChatLog {
public:
    using ChatMessage = interprocess::ipcmessages::ChatMessage;
    using SystemMessage = interprocess::ipcmessages::SystemMessage;
    using FileTransferItem = interprocess::ipcmessages::FileTransferItem;

    // All must outlive the object. Begins with what the process before this one has kept in the store.
    // Who sat there and when is kept with the customer's answers, which always find their room.
    ChatLog(interprocess::IIpcController& ipcController, common::ITaskQueue& queue,
            common::ISafeStore& answers, common::ISafeStore& store);

    // The user at the computer, empty with nobody signed in. New lines are for the last user who was there.
    // What the servers tell after a cut is for the user who was there before it, so another one counts as the
    // customer only once the link is back.
    void setCustomer(const std::string& user, bool isLinked);
    // The user has written or sent this, and another one may be there when the servers return it.
    void keepFor(const std::string& user, const std::string& id);

    void add(SystemMessage message);
    // What is, in a line of the client's own, if the last one that these windows show says otherwise. Whoever
    // has been told nothing so far reads of a pause alone.
    void tellAccess(common::SystemMessage now, const std::string& technician);
    // The technician has it as soon as they are let in. Where that is news, the next line about it is, too,
    // whatever the last one was.
    void awaitAccess(bool isNews) {
        _hasAccessBegun = true;
        _isAccessAwaited |= isNews;
    }
    // False when the service has told of the line before, or there is no room.
    bool isNew(const ChatMessage& message) const;
    void add(const ChatMessage& message);
    // A new file, or what has become of one. Comes by the queue as the lines do, so that it stays behind
    // those that were before it.
    void add(const FileTransferItem& item);
    // Nobody has so much to say. What comes now is from a server that would fill the memory, and is left out.
    bool isFull() const;
    // As they are now.
    std::vector<common::FileTransferInfo> files() const;
    // Null when there is none.
    const common::FileTransferInfo* findFile(const std::string& guid) const;

    // New windows get the chat from its beginning.
    void sendHistory();
    // Those that were there have gone. The next ones say when they listen.
    void stopSending() { _areWindowsThere = false; }
    // A process that begins while there is no link to the service has nobody else to tell it the chat.
    void keep() const;

private:
    using IpcMessage = interprocess::ipcmessages::IpcMessage;
    struct File {
        std::size_t place;
        common::FileTransferInfo now;
    };

    void load();
    void keepReaders() const;
    // Empty for a line that every user may read.
    std::string readerOf(const IpcMessage& item) const;
    bool isShown(std::size_t place) const;
    void append(IpcMessage item);
    void show(const FileTransferItem& item);
    void send(const IpcMessage& message) const;
    // On from where the windows have got to.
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
    std::map<std::string, File> _files;
    // By their ids: what this process has been told, and what else is here from the one before it.
    std::unordered_set<std::string> _heard, _kept;
    std::size_t _size = 0;
    bool _areWindowsThere = false;
    bool _hasAccessBegun = false;
    bool _isAccessAwaited = false;
    bool _isSending = false;
    // The first that these windows don't have, and the first that no windows have had.
    std::size_t _next = 0, _firstNew = 0;
};

} // namespace solvane::service
