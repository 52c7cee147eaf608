#pragma once

#include <memory>
#include <string>

#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"
#include "system/SessionStore.h"
#include "system/UnreturnedItems.h"

namespace solvane::ui {

// The customer's lines and files on their way to the main process. They are kept on the disk until they are
// in the chat. If a main process or the windows crash, the next ones send them again.
class Outbox {
public:
    // A main process that has just started first tells the chat so far. What is in it has not been lost.
    static constexpr std::int64_t patienceMs = 5000;

    // The controller and the queue must outlive the object.
    Outbox(interprocess::IIpcController& ipcController, common::ITaskQueue& queue,
           const common::IParams& params);

    void write(const std::string& text);
    void offerFile(const std::string& path);
    // The customer wants to save a file: see FileTransferDownload.
    void takeFile(const std::string& guid, const std::string& path, std::int64_t replacedTime);
    // Saves a file without a click, unless the customer has cancelled it.
    void saveFile(const std::string& guid, const std::string& path);
    void cancelFile(const std::string& guid);

    // The lines that are not in the chat yet.
    std::vector<std::string> unsentLines() const;
    // What the customer has begun to write.
    std::string draft() const;
    void keepDraft(const std::string& text);

    // To be called once for each of the customer's lines that is new in the chat.
    void onLineReturned(const interprocess::ipcmessages::ChatMessage& line);
    // To be called with all that the main process tells of a file.
    void onFile(const common::FileTransferInfo& file, bool isNew);
    void onMainProcessConnected();

private:
    void wish(common::UnreturnedItems::Item wish);

    struct Content {
        explicit Content(const common::IParams& params)
            : store(params, common::SessionStore::Content::Windows) {}

        common::SessionStore store;
        common::UnreturnedItems lines{store.content(), common::UnreturnedItems::linesKey};
        common::UnreturnedItems files{store.content(), common::UnreturnedItems::filesKey};
        // Files that the customer wants to save or to cancel. The latter have no path.
        common::UnreturnedItems wishes{store.content(), common::UnreturnedItems::fileWishesKey};
        // Whether lines may be lost, and are repeated until they are in the chat. A new line with the same
        // text as one of them is sent with them, since the two can't be told apart when one comes back.
        bool areLinesRepeated = false;
        // Counts the main processes that have connected.
        int service = 0;
    };

    interprocess::IIpcController& _ipcController;
    common::ITaskQueue& _queue;
    // Shared with the queue's tasks, which may outlive the object.
    const std::shared_ptr<Content> _content;
};

} // namespace solvane::ui
