#pragma once

#include <optional>
#include <string>

#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"

namespace solvane::ui {

// Brings the customer's last word on the session to those who have to obey: it pauses, or it is over. Each no
// is written down first, so it holds whoever crashes then. The service obeys, and the process checker sees to
// it that it does. Whoever of them comes anew hears it again, also from windows that come anew.
class WordBearer {
public:
    // The controller must outlive the object.
    explicit WordBearer(interprocess::IIpcController& ipcController) : _ipcController(ipcController) {}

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
    // What has been said here.
    std::optional<bool> _isPaused;
    bool _isOver = false;
};

} // namespace solvane::ui
