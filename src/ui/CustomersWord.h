#pragma once

#include <string>

#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"

namespace solvane::ui {

// The customer's last word on the session: it pauses, or it is over. The service obeys, and the process
// checker sees to it that it does. Whoever of them comes anew hears it again: the former one may have gone
// before it had obeyed.
class CustomersWord {
public:
    // The controller must outlive the object.
    CustomersWord(interprocess::IIpcController& ipcController, bool isPaused)
        : _ipcController(ipcController), _isPaused(isPaused) {}

    void pause(bool isPaused);
    void endSession();
    void onConnected(const std::string& name);

    bool isPaused() const { return _isPaused; }

private:
    void tell(helper::ApplicationType listener, const interprocess::ipcmessages::IpcMessage& message);

    interprocess::IIpcController& _ipcController;
    bool _isPaused;
    bool _isOver = false;
};

} // namespace solvane::ui
