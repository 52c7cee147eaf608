#pragma once

#include "common/logging/Logger.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "played-windows/Spectator.h"

namespace solvane::ui {

// The least tray of an agent, over a local socket called "tray". What there is to see:
//
//     link online            session running          credentials stored       question ProxyPassword
//     HOST:PORT link offline           session over             credentials revoked
//
// and to do: "store USER PASSWORD", "revoke", "join KEY", "password USER PASSWORD", "decline".
class PlayedTray final : private interprocess::IIpcControllerClient {
public:
    // All must outlive the object. The offline agent is the customer's own application.
    PlayedTray(interprocess::IIpcController& ipcController, IQtSocketPlugin& platform,
               common::ITaskQueue& queue, bool isOffline);
    ~PlayedTray() override;

private:
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override {
        _messages.handle(from, json, _logger);
    }

    void act(const std::string& verb, const std::string& rest);

    common::Logger _logger{"PlayedTray"};
    interprocess::IIpcController& _ipcController;
    const helper::ApplicationType _agent;
    interprocess::IpcMessageHandlers _messages;
    // Which one has asked last.
    std::string _proxy;
    Spectator _spectator;
};

} // namespace solvane::ui
