#pragma once

#include <deque>
#include <memory>
#include <string>
#include <unordered_set>
#include <vector>

#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"

namespace solvane::service {

// The session's chat as the customer sees it: every line once, by its id, the files in between, and all of it
// again for a user interface that has just come. Lives on the main thread, and lets other tasks in between
// many lines.
class ChatLog {
public:
    using ChatMessage = interprocess::ipcmessages::ChatMessage;
    using SystemMessage = interprocess::ipcmessages::SystemMessage;
    using FileTransferItem = interprocess::ipcmessages::FileTransferItem;

    ChatLog(interprocess::IIpcController& ipcController, common::ITaskQueue& queue);

    void add(SystemMessage message);
    // False, and nothing more, when the line is there already or has no room.
    bool add(const ChatMessage& message);
    // A new file, or what has become of one. Comes by the queue as the lines do, so that it stays behind
    // those that were before it.
    void add(const FileTransferItem& item);
    // In the order of their times.
    void sendHistory();
    // Nobody has so much to say. What comes now is from a server that would fill the memory, and is left out.
    bool isFull() const;

private:
    // What a line, or a file, takes here and in the windows.
    void count(std::size_t textSize);
    void show(const FileTransferItem& item);
    void send(interprocess::ipcmessages::IpcMessage message);
    bool sendSome();

    interprocess::IIpcController& _ipcController;
    common::ITaskQueue& _queue;
    std::vector<SystemMessage> _systemMessages;
    std::vector<ChatMessage> _chatMessages;
    struct File {
        common::FileTransferInfo atFirst;
        common::FileTransferInfo now;
    };
    std::vector<File> _files;
    std::unordered_set<std::string> _systemMessageIds;
    std::unordered_set<std::string> _chatMessageIds;
    std::size_t _size = 0;
    // On their way to the user interface.
    std::deque<interprocess::ipcmessages::IpcMessage> _outgoing;
};

} // namespace solvane::service
