#include "session/LoginController.h"

#include <utility>

#include "common/ScopedHandle.h"
#include "common/SystemError.h"
#include "session/CtrlAltDel.h"
#include "system/Commands.h"
#include "system/SessionProcesses.h"
#include "system/Sessions.h"
#include "text/Base64.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace solvane::service {

using common::SessionChangeEvent;

namespace {

constexpr char domainKey[] = "VDKV4Domain";
constexpr char userKey[] = "VDKV4Username";
constexpr char passwordKey[] = "VDKV4Password";
constexpr char credentialsStoredKey[] = "VDKV4CredentialsStored";

constexpr std::int64_t loadPeriodMs = 500;
constexpr int mostLoadChecks = 5;
constexpr int providerPatienceMs = 2000;
constexpr std::int64_t providerCheckPeriodMs = 2000;
constexpr DWORD lookMs = 200;
constexpr int mostLooks = 25;

DWORD consoleSession() {
    const auto session = WTSGetActiveConsoleSessionId();
    return GetLastError() == ERROR_APP_WRONG_OS ? 0 : session;
}

bool isLogonScreenShown() {
    const auto session = consoleSession();
    return session != common::wts::noSession &&
           common::wts::FindProcessInSession(session, L"LogonUI.exe") != common::wts::noProcess;
}

// ERROR_FILE_NOT_FOUND while the provider is not loaded yet.
DWORD checkProviderLoaded() {
    SetLastError(ERROR_SUCCESS);
    const common::ScopedHandle event(OpenEventW(EVENT_MODIFY_STATE, FALSE, L"Global\\QDMSVUCredentialEvent"));
    return event.isValid() ? ERROR_SUCCESS : GetLastError();
}

} // namespace

LoginController::LoginController(ISessionController& session, const consent::TechnicianRights& rights,
                                 common::ISafeStore& safeStore, common::IParams& params,
                                 common::ITaskScheduler& scheduler)
    : _session(session),
      _rights(rights),
      _safeStore(safeStore),
      _params(params),
      _worker(scheduler.createTaskQueue("LoginController")) {
    _session.addObserver(this);
    _sessionChanges = common::events::subscribeTo<common::events::LogonSessionChangeEvent>(
        [this](const auto& event) { handleSessionChangeEvent(event.change); });
}

LoginController::~LoginController() {
    _session.removeObserver(this);
}

void LoginController::onSessionControllerPickedUp() {
    if (mayUseAutologon() && !_credentials.all().empty()) {
        useStoredCredentials();
    } else if (hasKeyCredentials()) {
        isLogonScreenShown() ? startCheckingProvider() : _session.sendVDKV4AutoLoginUnavailable();
    }
}

void LoginController::handleSessionChangeEvent(SessionChangeEvent change) {
    switch (change) {
        case SessionChangeEvent::SignedOut:
        case SessionChangeEvent::EndSession:
            // The desktop that a technician has opened is gone. The next user signs in by themselves, and
            // keeps theirs.
            _params.removeValue(param::WindowStationState);
            [[fallthrough]];
        case SessionChangeEvent::Locked:
            // Without a key there is nothing to wait for.
            if (hasKeyCredentials()) startCheckingProvider();
            break;
        case SessionChangeEvent::Unlocked:
        case SessionChangeEvent::SignedIn:
            _isChecking = _isProviderAvailable = false;
            break;
        default:
            break;
    }
}

// -- The screen

void LoginController::openScreen(std::function<bool()> enter, std::function<void()> onOpen) {
    const auto state = common::util::getConsoleLogonState();
    if (_isOver || !isUserAway(state) || _isOpening.exchange(true)) return;
    if (!_params.hasValue(param::WindowStationState)) {
        _logger.info("storing station state: '%s'", toString(state));
        _params.setValue(param::WindowStationState, std::to_string(static_cast<int>(state)));
    }
    const auto open = [this, enter = std::move(enter)] {
        const bool isDone = enter();
        // The system takes some time to open the screen. If the session ended meanwhile, the screen would
        // stay open.
        for (int i = 0; isDone && i < mostLooks && isUserAway(common::util::getConsoleLogonState()); ++i)
            Sleep(lookMs);
        _isOpening = false;
        return isDone;
    };
    _worker.run(open, [onOpen = std::move(onOpen)](bool isDone) {
        if (isDone) onOpen();
    });
}

void LoginController::onSessionControllerDone(const common::AttendedStopReason& reason) {
    using Type = common::AttendedStopReasonType;
    _logger.info("onSessioncontrollerDone");
    if (!reason.cleanupNecessary && reason.type != Type::ForcedSessionTakeover)
        return _logger.info("Reason is not a cleanup reason: %s", common::toString(reason.type));
    _isOver = true;
    for (const auto* const key : {domainKey, userKey, passwordKey, credentialsStoredKey})
        _safeStore.removeValue(key);
    const auto found = static_cast<StationState>(_params.getInt(param::WindowStationState, 0));
    if (!isUserAway(found)) return _logger.info("No need to restore session state.");
    _params.removeValue(param::WindowStationState);
    // Only after the technician's end is a user signed out. A customer who ends the session would lose their
    // work, and a technician who takes it over could not sign in.
    closeScreen(reason.type == Type::TechnicianClose ? found : StationState::Lock);
}

void LoginController::closeScreen(StationState state) {
    using Event = ISessionController::AutologonEvent;
    const bool isLock = state == StationState::Lock;
    const auto close = [this, state, isLock] {
        while (_isOpening) Sleep(lookMs);
        if (common::util::getConsoleLogonState() == state) return false;
        _logger.info(isLock ? "locking station" : "logout from station");
        const auto command = common::util::makeToolsCommand(isLock ? L"-Lock" : L"-Logoff", {});
        const bool isDone = !command.empty() && common::util::executeCommandInActiveSession(command);
        _logger.debug("Original state %s was applied with %s.", toString(state),
                      isDone ? "success" : "error");
        return isDone;
    };
    _worker.run(close, [this, isLock](bool isDone) {
        if (isDone) _session.autologon(isLock ? Event::StationLocked : Event::UserLoggedOff);
    });
}

// -- A stored password

// A user who has just signed out, or switched to another session, does not expect to be signed in again.
bool LoginController::mayUseAutologon() {
    if (!_rights.may(consent::Right::Control)) {
        _logger.info("No autologon against the customer's will");
        return false;
    }
    const auto last = static_cast<SessionChangeEvent>(
        _params.getInt(param::LogonSessionChangeEvent, static_cast<int>(SessionChangeEvent::None)));
    if (last != SessionChangeEvent::SignedOut && last != SessionChangeEvent::ChangeSession) return true;
    _logger.info("No need to use autologon, last session change: %s", common::toString(last));
    return false;
}

// On a locked computer only the user who has locked it is signed in.
std::optional<common::AutologonCredentials::Entry> LoginController::findCredentials() {
    const auto state = common::util::getConsoleLogonState();
    const auto active = common::wts::GetSessionDomainAndUserName(consoleSession());
    _logger.info("station state: '%s', active user: '%s'", toString(state), text::toUtf8(active).c_str());
    if (!isUserAway(state)) return {};
    for (const auto& stored : _credentials.all()) {
        if (state == StationState::Lock && stored.user != active) continue;
        _logger.info("try to %s with user: '%s'", state == StationState::Lock ? "unlock" : "login",
                     text::toUtf8(stored.user).c_str());
        return stored;
    }
    return {};
}

void LoginController::useStoredCredentials() {
    if (std::exchange(_hasUsedStoredCredentials, true) || !findCredentials()) return;
    // Ctrl+Alt+Del makes the logon screen load its ways to sign in.
    _worker.run([this] { return injectCtrlAltDel(_params, false); },
                [this](bool) { injectWhenProviderIsReady(); });
}

void LoginController::injectWhenProviderIsReady() {
    const auto error = checkProviderLoaded();
    if (error == ERROR_SUCCESS) {
        _logger.debug("Credential provider is loaded.");
        return injectStoredCredentials();
    }
    if (error != ERROR_FILE_NOT_FOUND) {
        _logger.error(
            "Error occurred while checking credential provider availability: %s. Trying to inject "
            "credentials after %ds",
            common::describeSystemError(error).c_str(), providerPatienceMs / 1000);
        _worker.queue().push([this] { injectStoredCredentials(); }, providerPatienceMs);
        return;
    }
    _worker.queue().push(
        [this, checks = 0](bool& runAgain, std::uint32_t) mutable {
            const bool isLoaded = checkProviderLoaded() == ERROR_SUCCESS;
            runAgain = !isLoaded && ++checks < mostLoadChecks;
            if (runAgain) return;
            if (isLoaded) {
                _logger.debug("Credential provider has loaded.");
            } else {
                _logger.warning(
                    "Credential provider has not loaded in %ds. Try injecting credentials anyway!",
                    providerPatienceMs / 1000);
            }
            injectStoredCredentials();
        },
        loadPeriodMs);
}

// Some seconds after the pick-up, the customer may have said no.
void LoginController::injectStoredCredentials() {
    if (!mayUseAutologon()) return;
    const auto credentials = findCredentials();
    if (!credentials) return;
    const auto salt = _params.getValue(param::Salt);
    const auto quoted = [](const std::string& value) { return text::quoted(text::toWide(value)); };
    const auto command = common::util::makeToolsCommand(
        L"-InjectCredentials -Encrypted " + quoted(common::AutologonCredentials::seal(*credentials, salt)) +
            L" -Salt " + quoted(salt),
        {});
    if (command.empty()) return;
    openScreen([command] { return common::util::executeCommand(command); },
               [this] { _session.autologon(ISessionController::AutologonEvent::CredentialsInjected); });
}

// -- A key

void LoginController::onSessionControllerCheckV4Credentials(const std::shared_ptr<EncryptedString>& key) {
    _guesses.take([this, key] { retrieveCredentials(key); });
}

bool LoginController::hasKeyCredentials() const {
    return _safeStore.hasValue(credentialsStoredKey);
}

void LoginController::retrieveCredentials(const std::shared_ptr<EncryptedString>& key) {
    _logger.info("Retrieving V4 credentials...");
    const auto credentials = std::make_shared<SignIn>();
    _worker.run(
        [this, key, credentials] { return _passwordPrivacy.retrieveUserCredentials(*key, *credentials); },
        [this, credentials](bool isDone) {
            if (!isDone) return _logger.error("Could not write V4 credentials to SafeStore");
            _guesses.forgive();
            keepKeyCredentials(*credentials);
            _logger.info("V4 credentials successfully retrieved");
            if (isLogonScreenShown()) startCheckingProvider();
        });
}

void LoginController::onSessionControllerInjectV4Credentials() {
    if (!hasKeyCredentials()) return _session.sendVDKV4AutoLoginUnavailable();
    const auto credentials = std::make_shared<SignIn>();
    credentials->domain = readKeyCredential(domainKey);
    credentials->user = readKeyCredential(userKey);
    credentials->password = readKeyCredential(passwordKey);
    _logger.info("Initiating autologin through v4 credential provider");
    openScreen([this, credentials] { return _passwordPrivacy.logonUser(*credentials); }, [] {});
}

void LoginController::keepKeyCredentials(const SignIn& credentials) {
    _safeStore.setValue(domainKey, common::util::base64Encode(credentials.domain));
    _safeStore.setValue(userKey, common::util::base64Encode(credentials.user));
    _safeStore.setValue(passwordKey, common::util::base64Encode(credentials.password));
    _safeStore.setValue(credentialsStoredKey, "1");
}

std::wstring LoginController::readKeyCredential(const char* key) const {
    return common::util::base64DecodeToWString(_safeStore.getValue(key));
}

void LoginController::startCheckingProvider() {
    if (_isChecking) return tellAvailability();
    _logger.debug("Start checking V4 credential provider state");
    _isErrorLogged = false;
    checkProvider();
    tellAvailability();
    _isChecking = true;
    _worker.queue().push(
        [this, number = ++_checks](bool& runAgain, std::uint32_t) {
            runAgain = _isChecking && number == _checks;
            if (!runAgain || !checkProvider()) return;
            _logger.debug("V4 credential provider state changed to: %d", _isProviderAvailable);
            _isProviderAvailable ? tellAvailability() : _session.sendVDKV4AutoLoginUnavailable();
        },
        providerCheckPeriodMs);
}

bool LoginController::checkProvider() {
    enum State { Available, Unavailable };
    const int state = _passwordPrivacy.checkCredentialProviderState();
    if (state == Available || state == Unavailable) {
        _isErrorLogged = false;
    } else if (!std::exchange(_isErrorLogged, true)) {
        _logger.error("Error occurred while checking V4 credential provider availability: %d", state);
    }
    return std::exchange(_isProviderAvailable, state == Available) != _isProviderAvailable;
}

void LoginController::tellAvailability() {
    if (!_isProviderAvailable || !hasKeyCredentials() || !isLogonScreenShown()) return;
    _session.sendVDKV4AutoLoginAvailable(readKeyCredential(domainKey), readKeyCredential(userKey));
}

} // namespace solvane::service
