#pragma once

#include <string>

#include "common/events/EventBus.h"
#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "consent/TechnicianRights.h"
#include "interprocess/IIpcController.h"
#include "session/ISessionController.h"
#include "system/HelperParams.h"

namespace solvane::service {

// Restarts the computer for the technician. After any restart it opens the page with the chat again, where
// the servers have named one.
class RebootController final : private ISessionControllerClient, private interprocess::IIpcControllerClient {
public:
    // All must outlive the object.
    RebootController(interprocess::IIpcController& ipcController, ISessionController& session,
                     const consent::TechnicianRights& rights, common::IParams& params);
    ~RebootController() override;

    // To be called last: the system may end this process at once.
    bool reboot();
    void onRebootByUser();

private:
    // ISessionControllerClient
    void onSessionControllerRebootRequest(int mode) override;
    void onSessionControllerConnected(const std::string&, std::uint16_t, const std::string&,
                                      const std::string&) override;

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;

    void openChatPage();

    interprocess::IIpcController& _ipcController;
    ISessionController& _session;
    const consent::TechnicianRights& _rights;
    common::IParams& _params;
    const helper::HelperParams _starter;
    common::Logger _logger{"RebootController"};
    common::events::IEventBus::Connection _sessionChanges;
    bool _isConnected = false;
};

} // namespace solvane::service
