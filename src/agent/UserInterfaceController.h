#pragma once

#include <map>

#include "agent/IUserInterfaceController.h"
#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "system/AutologonCredentials.h"

namespace solvane::unattended {

// The agent's link to its tray icon. It stores the credentials with which a technician signs in to Windows.
// Its destructor asks the tray to quit.
class UserInterfaceController final : public IUserInterfaceController,
                                      private interprocess::IIpcControllerClient {
public:
    // The arguments must outlive the object.
    UserInterfaceController(common::ISafeStore& safeStore, interprocess::IIpcController& ipcController,
                            common::IParams& params);
    ~UserInterfaceController() override;

    bool send(const interprocess::ipcmessages::IpcMessage& message) override;
    bool sendSync(const interprocess::ipcmessages::IpcMessage& message) override;

private:
    void store(const interprocess::ipcmessages::StoreAutologonCredentials& credentials);
    void revoke();
    void forgetProxyQuestion();

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override;

    // The user has declined. The next user is asked again.
    bool _hasDeclinedProxy = false;
    common::AutologonCredentials _credentials;
    interprocess::IIpcController& _ipcController;
    const helper::ApplicationType _uiKind;
    common::Logger _logger{"UiLauncher"};
    interprocess::IpcMessageHandlers _messages;
    // The latest message of each kind, for a tray that starts later.
    std::map<std::size_t, interprocess::ipcmessages::IpcMessage> _latest;
};

} // namespace solvane::unattended
