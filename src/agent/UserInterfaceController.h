#pragma once

#include <map>

#include "agent/IUserInterfaceController.h"
#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "system/AutologonCredentials.h"

namespace solvane::unattended {

// The agent's side of the link to its tray, which also keeps the credentials that sessions sign in with. When
// it goes, the tray is told to go as well.
class UserInterfaceController final : public IUserInterfaceController,
                                      private interprocess::IIpcControllerClient {
public:
    // All of them outlive it.
    UserInterfaceController(common::ISafeStore& safeStore, interprocess::IIpcController& ipcController,
                            common::IParams& params);
    ~UserInterfaceController() override;

    bool send(const interprocess::ipcmessages::IpcMessage& message) override;
    bool sendSync(const interprocess::ipcmessages::IpcMessage& message) override;

private:
    void store(const interprocess::ipcmessages::StoreAutologonCredentials& credentials);
    void revoke();
    // Nobody is to be asked again.
    void forgetProxyQuestion();

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override;

    // Whoever signs in next is asked again.
    bool _hasDeclinedProxy = false;
    common::AutologonCredentials _credentials;
    interprocess::IIpcController& _ipcController;
    const helper::ApplicationType _uiKind;
    common::Logger _logger{"UiLauncher"};
    interprocess::IpcMessageHandlers _messages;
    // What each tray that comes has to know: the latest message of each kind.
    std::map<std::size_t, interprocess::ipcmessages::IpcMessage> _latest;
};

} // namespace solvane::unattended
