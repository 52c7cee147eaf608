#include "played-windows/PlayedTray.h"

#include <algorithm>

#include "text/Text.h"

namespace solvane::ui {

using helper::ApplicationType;
using namespace interprocess::ipcmessages;

PlayedTray::PlayedTray(interprocess::IIpcController& ipcController, IQtSocketPlugin& platform,
                       common::ITaskQueue& queue, bool isOffline)
    : _ipcController(ipcController),
      _agent(isOffline ? ApplicationType::CustomerAttendedApp : ApplicationType::Unattended),
      _spectator(platform, "tray", queue,
                 [this](const std::string& verb, const std::string& rest) { act(verb, rest); }) {
    _messages.on<ConnectionStateChanged>(_agent, [this](const ConnectionStateChanged& change) {
        constexpr const char* states[] = {"online", "offline", "reconnecting"};
        _spectator.see(std::string("link ") + states[static_cast<std::size_t>(change.state)]);
    });
    _messages.on<SessionStateChanged>(_agent, [this](const SessionStateChanged& change) {
        _spectator.see(change.sessionIsRunning ? "session running" : "session over");
    });
    _messages.on<AutologonCredentialsStored>(_agent,
                                             [this](const auto&) { _spectator.see("credentials stored"); });
    _messages.on<AutologonCredentialsRevoked>(_agent,
                                              [this](const auto&) { _spectator.see("credentials revoked"); });
    _messages.on<ProxyPasswordRequest>(_agent, [this](const ProxyPasswordRequest& request) {
        _proxy = request.description;
        _spectator.see("question ProxyPassword " + request.description);
    });
    _ipcController.addObserver(this);
}

PlayedTray::~PlayedTray() {
    _ipcController.removeObserver(this);
}

void PlayedTray::act(const std::string& verb, const std::string& rest) {
    const auto end = std::min(rest.find(' '), rest.size());
    const auto user = text::toWide(rest.substr(0, end));
    const auto password = text::toWide(rest.substr(std::min(end + 1, rest.size())));
    IpcMessage message;
    if (verb == "store") {
        message = StoreAutologonCredentials{Sensitive<std::wstring>{user}, Sensitive<std::wstring>{password}};
    } else if (verb == "revoke") {
        message = RevokeAutologonCredentials{};
    } else if (verb == "join") {
        message = CustomerJoinSessionRequest{rest};
    } else if (verb == "password") {
        message = ProxyPasswordResponse{{}, user, password, false, _proxy};
    } else if (verb == "decline") {
        message = ProxyPasswordResponse{{}, {}, {}, true};
    } else {
        return _spectator.refuse();
    }
    _ipcController.send(_agent, persistence::json_serialize(message));
}

} // namespace solvane::ui
