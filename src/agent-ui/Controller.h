#pragma once

#include <functional>
#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "widgets/tray/IUnattendedUiProvider.h"

namespace solvane::unattended {

// Shows in the tray what the agent tells, and tells the agent what the user wants.
class Controller final : public IViewDelegate, private interprocess::IIpcControllerClient {
public:
    // All must outlive the controller. Nobody but the agent has a say here.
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
    // What is sent while the agent is away waits for it.
    void tellAgent(const interprocess::ipcmessages::IpcMessage& message);

    // The agent may end before it has heard it.
    bool _isRevoking = false;
    common::Logger _logger{"UnattendedUiController"};
    IUnattendedUiProvider& _provider;
    interprocess::IIpcController& _ipcController;
    const helper::ApplicationType _agent;
    const std::function<void()> _onUninstall;
    interprocess::IpcMessageHandlers _messages;
    // The proxy's dialog may be answered when the controller has gone.
    const std::shared_ptr<Controller*> _self = std::make_shared<Controller*>(this);
};

} // namespace solvane::unattended
