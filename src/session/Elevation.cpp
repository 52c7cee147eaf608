#include "session/Elevation.h"

#include <utility>

#include "application/AppHandlerExitCode.h"
#include "common/Folders.h"
#include "common/RegKey.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"
#include "session/EncryptedString.h"
#include "session/protocol/backend_generated.h"
#include "system/ProgramStart.h"
#include "system/SignCertificate.h"
#include "system/Users.h"
#include "text/Quoting.h"
#include "text/Text.h"
#include "winbase.h"

namespace solvane::service {

using common::AppHandlerExitCode;

namespace {

// The system asks unless the value is 0.
bool isUacEnabled() {
    constexpr auto path = L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Policies\\System";
    common::util::RegKey key;
    DWORD value = 1, size = sizeof(value), type = 0;
    const bool isRead =
        RegOpenKeyExW(HKEY_LOCAL_MACHINE, path, 0, KEY_READ, key.receive()) == ERROR_SUCCESS &&
        RegQueryValueExW(key.get(), L"EnableLUA", nullptr, &type, reinterpret_cast<BYTE*>(&value), &size) ==
            ERROR_SUCCESS &&
        type == REG_DWORD && size == sizeof(value);
    return !isRead || value != 0;
}

} // namespace

Elevation::Credentials::Credentials(const std::string& fullName, const std::string& secret)
    : password(text::toWide(secret)) {
    if (!fullName.empty()) common::util::splitUserName(fullName, domain, user);
}

Elevation::Credentials::~Credentials() {
    wipe(password);
}

Elevation::Elevation(ISessionController& session, consent::TechnicianRights& rights, common::IParams& params,
                     common::ITaskScheduler& scheduler, std::function<bool()> isAgentComing)
    : _session(session),
      _rights(rights),
      _params(params),
      _isAgentComing(std::move(isAgentComing)),
      _worker(scheduler.createTaskQueue("Elevation")),
      _launcherEnd(scheduler.mainLoop(), [this] { onLauncherEnded(); }) {
    _session.addObserver(this);
}

Elevation::~Elevation() {
    _session.removeObserver(this);
}

void Elevation::onSessionControllerServiceModeRequest(const std::string& user, const std::string& password) {
    if (_params.getBool(param::Service, false)) return _session.sendServiceStatus(AlreadyElevated{});
    if (_isAgentComing()) return _session.sendServiceStatus(ElevationFailed{});
    const auto credentials = std::make_shared<Credentials>(user, password);
    if (!_guesses.isOneWaiting()) {
        // One prompt is enough for the customer.
        if (_isUnderWay) return sendWaitingForUacIfEnabled();
    } else if (password.empty()) {
        return;
    }
    _isUnderWay = true;
    const auto begin = [this, credentials] {
        _worker.queue().push([this, credentials] { switchToServiceModeWithUserCredential(credentials); },
                             _prompt.timeUntilNextMs());
    };
    password.empty() ? begin() : _guesses.take(begin);
}

void Elevation::switchToServiceModeWithUserCredential(const std::shared_ptr<Credentials>& credentials) {
    // A password may wait for minutes, and the customer may have said no meanwhile.
    if (!_rights.may(consent::Right::AskCustomer)) {
        _isUnderWay = false;
        return _session.sendServiceStatus(ElevationFailed{true});
    }
    _logger.info("Starting service mode elevation.");
    _params.removeValue(param::RegisteredProcess);
    _worker.run(
        [this, credentials] {
            return common::util::isUserAdmin(nullptr) ? elevateAsAdminUser(*credentials)
                                                      : elevateAsStandardUser(*credentials);
        },
        [this](const Start& start) { onStarted(start); });
}

Elevation::Start Elevation::elevateAsAdminUser(const Credentials& credentials) {
    static constexpr Outcomes without{
        "Going to admin mode failed as admin user without credentials provided, because customer declined "
        "UAC!",
        "Going to admin mode failed as admin user without credentials provided due to unexpected error!"};
    static constexpr Outcomes with{
        "Going to admin mode failed as admin user with credentials provided, because customer declined UAC!",
        "Going to admin mode failed as admin user with credentials provided due to unexpected error!"};
    _metrics.report({common::metrics::tags::healthStartServiceModeElevation, {}});
    return startSecondaryServiceProcess(credentials, credentials.user.empty() ? without : with);
}

Elevation::Start Elevation::elevateAsStandardUser(const Credentials& credentials) {
    static constexpr Outcomes outcomes{
        "Going to admin mode failed as standard user, with correct credentials provided, while using local "
        "login, because customer declined UAC.",
        "Going to admin mode failed as standard user, with correct credentials provided, while using local "
        "login, due to unknown error."};
    if (credentials.user.empty() || credentials.password.empty()) {
        _logger.info("Going to admin mode failed as standard user, because credentials were not provided.");
        return {nullptr, nullptr, CredentialsNeeded{CredentialsReason::AdministratorNeeded}};
    }
    _metrics.report({common::metrics::tags::healthStartServiceModeElevation, {}});
    common::ScopedHandle token;
    if (!LogonUserW(credentials.user.c_str(), credentials.domain.c_str(), credentials.password.c_str(),
                    LOGON32_LOGON_INTERACTIVE, LOGON32_PROVIDER_DEFAULT, token.receive())) {
        _logger.debug("Could not login locally, trying to login from network.");
        return elevateOverNetwork(credentials);
    }
    if (!common::util::isUserAdmin(token.get())) {
        _logger.info("User logged in successfully, but does not have admin privileges.");
        return {nullptr, nullptr, CredentialsNeeded{CredentialsReason::NotAnAdministrator}};
    }
    return startSecondaryServiceProcess(credentials, outcomes);
}

// The launcher starts with the rights of this process, and the prompt asks for an administrator.
Elevation::Start Elevation::elevateOverNetwork(const Credentials& credentials) {
    static constexpr Outcomes outcomes{
        "Going to admin mode failed as standard user, with correct credentials provided, because customer "
        "declined UAC.",
        "Going to admin mode failed as standard user, with correct credentials provided, due to unkown "
        "error."};
    common::ScopedHandle logon, token;
    if (!LogonUserW(credentials.user.c_str(), credentials.domain.c_str(), credentials.password.c_str(),
                    LOGON32_LOGON_NETWORK, LOGON32_PROVIDER_WINNT50, logon.receive())) {
        _logger.info(
            "Going to admin mode failed as standard user, because wrong credentials were provided. Error "
            "Code: %d",
            GetLastError());
        return {nullptr, nullptr, CredentialsNeeded{CredentialsReason::WrongCredentials}};
    }
    if (!DuplicateTokenEx(logon.get(), MAXIMUM_ALLOWED | TOKEN_ALL_ACCESS, nullptr, SecurityImpersonation,
                          TokenPrimary, token.receive())) {
        _logger.error("Token duplication failed! Error Code: %d", GetLastError());
        return {};
    }
    if (!ImpersonateLoggedOnUser(token.get())) {
        _logger.error("Impersonation failed! Error Code: %d", GetLastError());
        return {};
    }
    auto start = startSecondaryServiceProcess({}, outcomes);
    RevertToSelf();
    return start;
}

Elevation::Start Elevation::startSecondaryServiceProcess(const Credentials& credentials,
                                                         const Outcomes& outcomes) {
    common::Logger logger("startSecondaryServiceProcess");
    logger.info("Start secondary service process");
    const auto program = common::util::getModulePath();
    const auto folder = text::toWide(common::util::getCurrentDirectory().string());
    // The service waits for the end of this process before it goes on with the session.
    common::util::ProgramStart start;
    start.folder = folder;
    start.commandLine = text::quoted(text::toWide(program.string())) + L" -regsvc -starterpid " +
                        std::to_wstring(GetCurrentProcessId()) + L" -WorkFolder " + text::quoted(folder) +
                        L" -ApplicationType " + std::to_wstring(_params.getInt(param::ApplicationType, 0));

    // A standard user may own the folder, and could put another program there.
    if (!common::util::hasOwnSigner(program)) {
        logger.error("The program is not the client's own");
        return {};
    }
    PROCESS_INFORMATION process{};
    const bool hasUser = !credentials.user.empty();
    if (!hasUser) start.flags = CREATE_NO_WINDOW;
    const bool isCreated =
        hasUser ? common::util::startProgramAs({credentials.domain, credentials.user, credentials.password},
                                               program, start, process)
                : common::util::startProgram(program, start, process);
    if (!isCreated) {
        logger.error(hasUser ? "Starting secondary service process with logon failed with errorcode (%d)"
                             : "Starting secondary service process failed with errorcode (%d)",
                     GetLastError());
        _logger.info("%s", outcomes.failed);
        return {};
    }
    logger.info("Create Process succeeded!");
    const common::ScopedHandle thread(process.hThread);
    return {std::make_shared<Launcher>(process.hProcess), &outcomes};
}

void Elevation::onStarted(const Start& start) {
    if (!start.launcher) {
        _isUnderWay = false;
        return _session.sendServiceStatus(start.failure);
    }
    _guesses.forgive();
    _start = start;
    sendWaitingForUacIfEnabled();
    if (!_launcherEnd.follow(GetProcessId(_start.launcher->process.get()))) onLauncherEnded();
}

void Elevation::onLauncherEnded() {
    const auto start = std::exchange(_start, {});
    _prompt.onGone();
    DWORD exitCode = 0xFFFFFFFF;
    GetExitCodeProcess(start.launcher->process.get(), &exitCode);
    _logger.debug("Secondary service exited with exit code: %d, calling callback", exitCode);
    switch (static_cast<AppHandlerExitCode>(exitCode)) {
        case AppHandlerExitCode::Success:
            // The service is coming. The launcher does not write to the session's file, so this process does.
            _params.removeValue(param::UserMode);
            return _session.sendServiceStatus(ElevationStarted{});
        case AppHandlerExitCode::UACDeclined:
            _logger.info("%s", start.outcomes->declined);
            _session.sendServiceStatus(ElevationFailed{true});
            break;
        default:
            _logger.info("%s", start.outcomes->failed);
            _session.sendServiceStatus(ElevationFailed{false});
    }
    _isUnderWay = false;
}

void Elevation::sendWaitingForUacIfEnabled() {
    if (_start.launcher && isUacEnabled()) _session.sendServiceStatus(WaitingForCustomerToAcceptUAC{});
}

} // namespace solvane::service
