#pragma once

#include <functional>
#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "widgets/tray/IUnattendedUiProvider.h"

namespace solvane::unattended {

// Shows in the tray what the agent tells, and tells the agent what the user chooses there.
class Controller final : public IViewDelegate, private interprocess::IIpcControllerClient {
public:
    // All must outlive the object. Messages from processes other than the agent are ignored.
    Controller(IUnattendedUiProvider& provider, interprocess::IIpcController& ipcController,
               helper::ApplicationType agent, std::function<void()> onQuitRequest,
               std::function<void()> onUninstall);
    ~Controller() override;

private:
    // IViewDelegate
    void storeCredentials(const std::wstring& user, const std::wstring& password) override;
    void revokeCredentials() override;
    void joinSession(const std::string& pinCode) override;
    void uninstall() override { _onUninstall(); }

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override;

    void addMessages(std::function<void()> onQuitRequest);
    void askForProxyPassword(const std::string& proxy);
    // A message waits while the agent is away.
    void tellAgent(const interprocess::ipcmessages::IpcMessage& message);

    // Whether the user has revoked the password, and the agent has not confirmed it yet. It may end before.
    bool _isRevoking = false;
    common::Logger _logger{"UnattendedUiController"};
    IUnattendedUiProvider& _provider;
    interprocess::IIpcController& _ipcController;
    const helper::ApplicationType _agent;
    const std::function<void()> _onUninstall;
    interprocess::IpcMessageHandlers _messages;
    // Null inside once the controller has gone, when the proxy's question may still be answered.
    const std::shared_ptr<Controller*> _self = std::make_shared<Controller*>(this);
};

} // namespace solvane::unattended
