#include "session/RebootController.h"

#include <iterator>

#include "common/ScopedHandle.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/Masking.h"
#include "common/params/Parameters.h"
#include "interprocess/IpcMessage.h"
#include "text/Url.h"
#include "windows.h"

namespace solvane::service {

using helper::ApplicationType;
using interprocess::ipcmessages::OpenUrlRequest;

namespace {

const char* modeName(int mode) {
    constexpr const char* names[] = {"Normal", "Force", "Safe"};
    return mode >= 0 && mode < static_cast<int>(std::size(names)) ? names[mode] : "";
}

// The call succeeds even if it has granted nothing. Only the last error tells.
bool enableShutdownPrivilege() {
    common::ScopedHandle token;
    TOKEN_PRIVILEGES privileges{1, {{{}, SE_PRIVILEGE_ENABLED}}};
    return OpenProcessToken(GetCurrentProcess(), TOKEN_ADJUST_PRIVILEGES | TOKEN_QUERY, token.receive()) &&
           LookupPrivilegeValueW(nullptr, L"SeShutdownPrivilege", &privileges.Privileges[0].Luid) &&
           AdjustTokenPrivileges(token.get(), FALSE, &privileges, sizeof(privileges), nullptr, nullptr) &&
           GetLastError() == ERROR_SUCCESS;
}

} // namespace

RebootController::RebootController(interprocess::IIpcController& ipcController, ISessionController& session,
                                   const consent::TechnicianRights& rights, common::IParams& params)
    : _ipcController(ipcController), _session(session), _rights(rights), _params(params), _starter(params) {
    _ipcController.addObserver(this);
    _session.addObserver(this);
    // The windows could tell this as well, but the restart ends them too.
    _sessionChanges =
        common::events::subscribeTo<common::events::LogonSessionChangeEvent>([this](const auto& event) {
            if (event.change == common::SessionChangeEvent::EndSession)
                _params.setBool(param::Rebooted, true);
        });
}

RebootController::~RebootController() {
    _session.removeObserver(this);
    _ipcController.removeObserver(this);
}

// The session ends only if this process may restart the computer. Otherwise the technician reads why nothing
// happens.
void RebootController::onSessionControllerRebootRequest(int mode) {
    _logger.info("reboot request received, mode: %s", modeName(mode));
    if (enableShutdownPrivilege())
        return _session.stopSession(common::AttendedStopReasonType::AgentRebootRequest);
    _logger.error("GenerateAccessForReboot failed: GetLastError() = %d", GetLastError());
    _logger.error("InitiateReboot failed!");
    _session.eventBlockSendingFailed("The customer has no right to restart this computer.");
}

bool RebootController::reboot() {
    _logger.info("reboot request");
    // The system may end this process at once.
    _params.setBool(param::Rebooted, true);
    if (!InitiateSystemShutdownExW(nullptr, nullptr, 0, FALSE, TRUE, SHTDN_REASON_MAJOR_LEGACY_API)) {
        _logger.error("InitiateSystemShutdownEx failed: GetLastError() = %d", GetLastError());
        _params.setBool(param::Rebooted, false);
        return false;
    }
    _logger.info("computer is going to restart");
    return true;
}

void RebootController::onRebootByUser() {
    _logger.info("power off notification received");
    common::events::EventBus::instance().post(
        std::make_shared<common::events::LogonSessionChangeEvent>(common::SessionChangeEvent::EndSession));
}

void RebootController::onSessionControllerConnected(const std::string&, std::uint16_t, const std::string&,
                                                    const std::string&) {
    _isConnected = true;
    openChatPage();
}

void RebootController::onIpcClientConnected(const std::string& name) {
    if (_isConnected && helper::toApplicationType(name) == ApplicationType::AttendedUi) openChatPage();
}

// The windows open it, as the signed-in user. While nobody is signed in there are none, and the page waits.
// Only the user who has started the client may read the chat there.
void RebootController::openChatPage() {
    const auto url = _params.getValue(param::ChatUrl);
    if (!_params.getBool(param::Rebooted, false) || url.empty() || !_starter.isStarter(_rights.customer()))
        return;
    const auto shown = common::maskUrl(url);
    if (!common::util::opensInBrowser(url)) {
        _logger.warning("'%s' is no web address and stays closed", shown.c_str());
        _params.setBool(param::Rebooted, false);
        return;
    }
    if (!_ipcController.sendSync(ApplicationType::AttendedUi,
                                 persistence::json_serialize(OpenUrlRequest{{}, url}))) {
        return;
    }
    _logger.info("opening url: '%s'", shown.c_str());
    _params.setBool(param::Rebooted, false);
}

} // namespace solvane::service
