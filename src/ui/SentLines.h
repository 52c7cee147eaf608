#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"

namespace solvane::ui {

// What the customer has written, until it comes back as a line of the chat. A service that hangs takes lines
// all the same, and they are lost with it: the next one gets them again.
class SentLines {
public:
    // Both must outlive the object.
    SentLines(interprocess::IIpcController& ipcController, common::ITaskQueue& queue);

    void send(const std::string& text);
    // Once for each line of the customer's that is new in the chat.
    void onReturned(const std::string& text);
    void onServiceConnected();

private:
    using Lines = std::vector<interprocess::ipcmessages::ChatMessage>;

    interprocess::IIpcController& _ipcController;
    common::ITaskQueue& _queue;
    // Tasks may outlive the object.
    const std::shared_ptr<Lines> _lines = std::make_shared<Lines>();
};

} // namespace solvane::ui
