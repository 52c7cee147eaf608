#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"
#include "system/SessionStore.h"

namespace solvane::ui {

// What the customer has sent, under the name that it has in the chat, until it comes back there. Kept
// protected, for the process that follows this one.
class SentItems {
public:
    struct Item {
        std::string id;
        std::string name;
        std::string content;
        // What has the same name in the chat and is older. New windows get it once more.
        std::vector<std::string> earlier;
    };

    // The store must outlive the object, and has the items under the key.
    SentItems(common::ISafeStore& store, std::string key);

    const Item& add(const std::string& name, const std::string& content);
    // Once for each that is new in the chat.
    void onReturned(const std::string& name, const std::string& idInChat);

    const std::vector<Item>& all() const { return _items; }

private:
    void keep();

    common::ISafeStore& _store;
    const std::string _key;
    std::vector<Item> _items;
    std::map<std::string, std::vector<std::string>> _inChat;
};

// The customer's lines and files on their way to the service. One that hangs takes them all the same, and
// they are lost with it: the next one gets them again, also from the next windows.
class Outbox {
public:
    // The controller and the queue must outlive the object.
    Outbox(interprocess::IIpcController& ipcController, common::ITaskQueue& queue,
           const common::IParams& params);

    void write(const std::string& text);
    void offerFile(const std::string& path);

    // Once for each of the customer's that is new in the chat.
    void onLineReturned(const interprocess::ipcmessages::ChatMessage& line);
    void onFileReturned(const common::FileTransferInfo& file);
    void onServiceConnected();

private:
    struct Content {
        explicit Content(const common::IParams& params) : store(params) {}

        common::SessionStore store;
        SentItems lines{store.content(), "SentChatLines"};
        SentItems files{store.content(), "SentFiles"};
    };

    interprocess::IIpcController& _ipcController;
    common::ITaskQueue& _queue;
    // Tasks may outlive the object.
    const std::shared_ptr<Content> _content;
};

} // namespace solvane::ui
