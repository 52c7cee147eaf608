#pragma once

#include <memory>
#include <string>

#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"
#include "system/SessionStore.h"
#include "system/UnreturnedItems.h"

namespace solvane::ui {

// The customer's lines and files on their way to the service. One that hangs takes them all the same, and
// they are lost with it: the next one gets them again, also from the next windows.
class Outbox {
public:
    // The controller and the queue must outlive the object.
    Outbox(interprocess::IIpcController& ipcController, common::ITaskQueue& queue,
           const common::IParams& params);

    void write(const std::string& text);
    void offerFile(const std::string& path);
    // See FileTransferDownload.
    void takeFile(const std::string& guid, const std::string& path, std::int64_t replacedTime);
    // Nobody has clicked for it. The customer may have cancelled it, also in the windows before these.
    void saveFile(const std::string& guid, const std::string& path);
    void cancelFile(const std::string& guid);

    // Those that are not in the chat yet.
    std::vector<std::string> unsentLines() const;
    // What the customer has begun to write.
    std::string draft() const;
    void keepDraft(const std::string& text);

    // Once for each of the customer's that is new in the chat.
    void onLineReturned(const interprocess::ipcmessages::ChatMessage& line);
    // Whatever the service says of a file.
    void onFile(const common::FileTransferInfo& file, bool isNew);
    void onServiceConnected();

private:
    void wish(common::UnreturnedItems::Item wish);

    struct Content {
        explicit Content(const common::IParams& params)
            : store(params, common::SessionStore::Content::Windows) {}

        common::SessionStore store;
        common::UnreturnedItems lines{store.content(), common::UnreturnedItems::linesKey};
        common::UnreturnedItems files{store.content(), common::UnreturnedItems::filesKey};
        // What the customer wants to happen to a file: it has a path when it is to be saved, and none when it
        // is cancelled.
        common::UnreturnedItems wishes{store.content(), common::UnreturnedItems::fileWishesKey};
        // Some lines may be lost, and are repeated until they come back. An equal one goes with them:
        // whichever came back first, one would take it for the older one.
        bool areLinesRepeated = false;
        // The latest process that has come.
        int service = 0;
    };

    interprocess::IIpcController& _ipcController;
    common::ITaskQueue& _queue;
    // Tasks may outlive the object.
    const std::shared_ptr<Content> _content;
};

} // namespace solvane::ui
