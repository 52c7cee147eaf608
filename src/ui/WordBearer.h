#pragma once

#include <memory>
#include <optional>
#include <string>

#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"

namespace solvane::ui {

// Brings the customer's last word on the session to the service, which has to obey: it pauses, or it is over.
// Each no is written down first, so it holds whoever crashes then, and a service that comes anew hears it
// again. And every second it hears that the customer could say something, once
// they can be seen.
class WordBearer {
public:
    // The controller must outlive the object. The queue is on the thread of the windows: where that hangs,
    // nobody can pause.
    WordBearer(interprocess::IIpcController& ipcController, common::ITaskQueue& queue);

    // The customer has the windows on the screen.
    void onShown();
    void pause(bool isPaused);
    void endSession();
    void onConnected(const std::string& name);
    // Also by a yes to the technician.
    void onResumed() { _isPaused.reset(); }

    // Also when it was said to windows before these.
    bool isPaused() const;

private:
    void tell(const interprocess::ipcmessages::IpcMessage& message);

    interprocess::IIpcController& _ipcController;
    common::ITaskQueue& _queue;
    // What has been said here.
    std::optional<bool> _isPaused;
    bool _isOver = false;
    // Ends the signs of life with the object.
    const std::shared_ptr<void> _life = std::make_shared<int>();
};

} // namespace solvane::ui
