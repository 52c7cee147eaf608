#pragma once

#include <optional>
#include <string>

#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"

namespace solvane::ui {

// Brings the customer's last word on the session to the service, which has to obey: it pauses, or it is over.
// Each no is written down first, so it holds whoever crashes then, and a service that comes anew hears it
// again. And it hears every second in which the customer could say something.
class WordBearer {
public:
    // The controller must outlive the object.
    explicit WordBearer(interprocess::IIpcController& ipcController);

    // The customer has the windows on the screen, and could click there.
    void onInReach();
    void pause(bool isPaused);
    void endSession();
    void onConnected(const std::string& name);
    // How things stand by now, where the service has not heard the last click yet.
    interprocess::ipcmessages::TechnicianAccess follow(interprocess::ipcmessages::TechnicianAccess access);
    void onShown(const interprocess::ipcmessages::TechnicianAccess& access);

    // Also when it was said to windows before these.
    bool isPaused() const;

private:
    void tell(const interprocess::ipcmessages::IpcMessage& message);

    interprocess::IIpcController& _ipcController;
    // What has been said here last, and was not heard yet.
    std::optional<interprocess::ipcmessages::ScreenShare> _unheard;
    // Whom the windows name.
    std::string _technician;
    std::int64_t _click = 0;
    bool _isOver = false;
};

} // namespace solvane::ui
