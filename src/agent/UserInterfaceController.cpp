#include "agent/UserInterfaceController.h"

#include "common/params/Parameters.h"
#include "system/Sessions.h"

namespace solvane::unattended {

using namespace interprocess::ipcmessages;
using helper::ApplicationType;

namespace {

// Windows allows no longer password. A long one would make the parameter file unreadable.
constexpr std::size_t longestPassword = 256;

} // namespace

UserInterfaceController::UserInterfaceController(common::ISafeStore& safeStore,
                                                 interprocess::IIpcController& ipcController,
                                                 common::IParams& params)
    : _credentials(safeStore),
      _ipcController(ipcController),
      _uiKind(helper::uiOf(helper::agentKind(params.getBool(param::Offline, false)))) {
    _messages.on<StoreAutologonCredentials>(
        _uiKind, [this](const StoreAutologonCredentials& credentials) { store(credentials); });
    _messages.on<RevokeAutologonCredentials>(_uiKind, [this](const auto&) { revoke(); });
    _messages.on<ProxyPasswordResponse>(_uiKind, [this](const ProxyPasswordResponse& answer) {
        forgetProxyQuestion();
        _hasDeclinedProxy = answer.username.empty() || answer.password.empty();
    });
    _ipcController.addObserver(this);
}

UserInterfaceController::~UserInterfaceController() {
    _ipcController.removeObserver(this);
    sendSync(QuitRequest{true, false});
}

bool UserInterfaceController::send(const IpcMessage& message) {
    if (_hasDeclinedProxy && std::holds_alternative<ProxyPasswordRequest>(message)) return false;
    _latest[message.index()] = message;
    return sendSync(message);
}

bool UserInterfaceController::sendSync(const IpcMessage& message) {
    const auto* const link = std::get_if<ConnectionStateChanged>(&message);
    if (link && link->state == ConnectionStateChanged::State::Online) forgetProxyQuestion();
    return _ipcController.sendSync(_uiKind, persistence::json_serialize(message));
}

void UserInterfaceController::forgetProxyQuestion() {
    _latest.erase(IpcMessage(ProxyPasswordRequest{}).index());
}

void UserInterfaceController::onIpcClientConnected(const std::string& name) {
    if (helper::toApplicationType(name) != _uiKind) return;
    _hasDeclinedProxy = false;
    for (const auto& [kind, message] : _latest) sendSync(message);
    if (_credentials.welcome(common::wts::GetServedUserName())) sendSync(AutologonCredentialsStored{});
}

void UserInterfaceController::onIpcClientMessageReceived(const ApplicationType& from,
                                                         const std::string& json) {
    _messages.handle(from, json, _logger);
}

// Stored for the tray's own user, whatever name the message has: any program of the user can send it.
void UserInterfaceController::store(const StoreAutologonCredentials& credentials) {
    if (!credentials.username || !credentials.password)
        return _logger.warning("Credentials are stored as a pair or not at all");
    if (credentials.password->value.size() > longestPassword)
        return _logger.warning("This is too long for a password");
    _logger.info("store autologon credentials");
    _credentials.keep(common::wts::GetServedUserName(), credentials.password->value);
    sendSync(AutologonCredentialsStored{});
}

void UserInterfaceController::revoke() {
    _logger.info("revoke autologon credentials");
    _credentials.forget(common::wts::GetServedUserName());
    sendSync(AutologonCredentialsRevoked{});
}

} // namespace solvane::unattended
