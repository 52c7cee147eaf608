#include "agent-ui/Controller.h"

#include <utility>

#include <boost/assert.hpp>

#include "common/logging/Masking.h"

namespace solvane::unattended {

using namespace interprocess::ipcmessages;

Controller::Controller(IUnattendedUiProvider& provider, interprocess::IIpcController& ipcController,
                       helper::ApplicationType agent, std::function<void()> onQuitRequest,
                       std::function<void()> onUninstall)
    : _provider(provider),
      _ipcController(ipcController),
      _agent(agent),
      _onUninstall(std::move(onUninstall)) {
    addMessages(std::move(onQuitRequest));
    _ipcController.addObserver(this);
    _provider.setDelegate(this);
}

Controller::~Controller() {
    *_self = nullptr;
    _provider.setDelegate(nullptr);
    _ipcController.removeObserver(this);
}

void Controller::addMessages(std::function<void()> onQuitRequest) {
    _messages.on<ConnectionStateChanged>(_agent, [this](const ConnectionStateChanged& change) {
        using From = ConnectionStateChanged::State;
        using To = IUnattendedUiProvider::ConnectionState;
        switch (change.state) {
            case From::Online:
                return _provider.setConnectionState(To::Online);
            case From::Offline:
                return _provider.setConnectionState(To::Offline);
            case From::Reconnecting:
                return _provider.setConnectionState(To::Reconnecting);
        }
    });
    _messages.on<QuitRequest>(_agent, [this, onQuitRequest = std::move(onQuitRequest)](const auto&) {
        _logger.info("OnQuitRequest()");
        onQuitRequest();
    });
    _messages.on<AutologonCredentialsStored>(_agent, [this](const auto&) { _provider.credentialsStored(); });
    _messages.on<AutologonCredentialsRevoked>(_agent, [this](const auto&) {
        _isRevoking = false;
        _provider.credentialsRevoked();
    });
    _messages.on<SessionStateChanged>(_agent, [this](const SessionStateChanged& change) {
        _provider.sessionStateChanged(change.sessionIsRunning);
    });
    _messages.on<AppletDownloadStatus>(_agent, [this](const AppletDownloadStatus& message) {
        using From = AppletDownloadStatus::Status;
        using To = IUnattendedUiProvider::AppletDownloadStatus;
        switch (message.status) {
            case From::Started:
                return _provider.showAppletDownloadMessage(To::Started);
            case From::Finished:
                return _provider.showAppletDownloadMessage(To::Finished);
            case From::Failed:
                return _provider.showAppletDownloadMessage(To::Failed);
            case From::WrongKey:
                return _provider.showAppletDownloadMessage(To::WrongKey);
        }
        BOOST_ASSERT_MSG(false, "AppletDownloadStatus: not every case is handled.");
    });
    _messages.on<ProxyPasswordRequest>(
        _agent, [this](const ProxyPasswordRequest& request) { askForProxyPassword(request.description); });
}

void Controller::onIpcClientConnected(const std::string& name) {
    if (_isRevoking && helper::toApplicationType(name) == _agent) tellAgent(RevokeAutologonCredentials{});
}

void Controller::onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) {
    _logger.trace("ipc json received: '%s'", common::maskJson(json).c_str());
    _messages.handle(from, json, _logger);
}

void Controller::askForProxyPassword(const std::string& proxy) {
    _logger.info("Proxy authentication dialog is necessary");
    _provider.showProxyCredentialsDialog(
        proxy,
        [self = _self, proxy](bool isCancelled, const std::wstring& user, const std::wstring& password) {
            if (*self) (*self)->tellAgent(ProxyPasswordResponse{{}, user, password, isCancelled, proxy});
        });
}

void Controller::storeCredentials(const std::wstring& user, const std::wstring& password) {
    _isRevoking = false;
    tellAgent(StoreAutologonCredentials{Sensitive<std::wstring>{user}, Sensitive<std::wstring>{password}});
}

void Controller::revokeCredentials() {
    _isRevoking = true;
    tellAgent(RevokeAutologonCredentials{});
}

void Controller::joinSession(const std::string& pinCode) {
    tellAgent(CustomerJoinSessionRequest{pinCode});
}

void Controller::tellAgent(const IpcMessage& message) {
    const auto json = persistence::json_serialize(message);
    _logger.trace("IPC async request queue json: '%s'", common::maskJson(json).c_str());
    _ipcController.send(_agent, json);
}

} // namespace solvane::unattended
