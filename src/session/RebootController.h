#pragma once

#include <string>

#include "application/RebootParams.h"
#include "common/events/EventBus.h"
#include "common/logging/Logger.h"
#include "consent/TechnicianRights.h"
#include "interprocess/IIpcController.h"
#include "session/ISessionController.h"
#include "system/HelperParams.h"

namespace solvane::service {

// Restarts the computer for the technician. Afterwards, whoever has restarted it, it brings a customer who
// has no chat in the windows back to the page with it.
class RebootController final : private ISessionControllerClient, private interprocess::IIpcControllerClient {
public:
    // All must outlive the object.
    RebootController(interprocess::IIpcController& ipcController, ISessionController& session,
                     const consent::TechnicianRights& rights, common::IParams& params);
    ~RebootController() override;

    // For the end of the process, after which nothing keeps the system from restarting.
    bool reboot();
    void onRebootByUser();

private:
    // ISessionControllerClient
    void onSessionControllerRebootRequest(int mode) override;
    void onSessionControllerConnected(const std::string&, std::uint16_t, const std::string&,
                                      const std::string&) override;

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;

    // So that the technician knows why nothing happens.
    void refuse(const char* reason);
    void openChatPage();

    interprocess::IIpcController& _ipcController;
    ISessionController& _session;
    const consent::TechnicianRights& _rights;
    common::RebootParams _params;
    const helper::HelperParams _starter;
    common::Logger _logger{"RebootController"};
    common::events::IEventBus::Connection _sessionChanges;
    bool _isConnected = false;
};

} // namespace solvane::service
