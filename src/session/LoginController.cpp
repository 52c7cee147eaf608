#include "session/LoginController.h"

#include <algorithm>
#include <chrono>

#include "common/ScopedHandle.h"
#include "common/SystemError.h"
#include "session/CtrlAltDel.h"
#include "system/Commands.h"
#include "system/HelperParams.h"
#include "system/SessionProcesses.h"
#include "system/SessionStore.h"
#include "system/Sessions.h"
#include "text/Base64.h"
#include "text/Number.h"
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
DWORD consoleSession() {
    const auto session = WTSGetActiveConsoleSessionId();
    return GetLastError() == ERROR_APP_WRONG_OS ? 0 : session;
}

bool isLogonScreenShown() {
    const auto session = consoleSession();
    return session != common::wts::noSession &&
           common::wts::FindProcessInSession(session, L"LogonUI.exe") != common::wts::noProcess;
}

// ERROR_FILE_NOT_FOUND while it is still to come.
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
    _guesses.forgetWaiting();
    _sessionChanges.disconnect();
    _session.removeObserver(this);
}

void LoginController::onSessionControllerPickedUp() {
    const auto state = common::util::getConsoleLogonState();
    if (!_params.hasValue(param::WindowStationState)) {
        _logger.info("storing station state: '%s'", toString(state));
        _params.setValue(param::WindowStationState, std::to_string(static_cast<int>(state)));
    }
    if (mayUseAutologon() && !_credentials.all().empty()) {
        useStoredCredentials();
    } else if (hasKeyCredentials()) {
        isLogonScreenShown() ? startCheckingProvider() : _session.sendVDKV4AutoLoginUnavailable();
    }
}

void LoginController::handleSessionChangeEvent(SessionChangeEvent change) {
    switch (change) {
        case SessionChangeEvent::Locked:
        case SessionChangeEvent::SignedOut:
            // Without credentials there is nothing to wait for.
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

// -- Stored credentials

// Whoever has just signed out, or gone to another session, has not left the computer to us. Nor has who keeps
// the technician out.
bool LoginController::mayUseAutologon() {
    if (!_rights.may(consent::Right::Control)) {
        _logger.info("No autologon against the customer's will");
        return false;
    }
    if (!_params.hasValue(param::LogonSessionChangeEvent)) return true;
    const auto last = static_cast<SessionChangeEvent>(_params.getInt(param::LogonSessionChangeEvent, 0));
    if (last != SessionChangeEvent::SignedOut && last != SessionChangeEvent::ChangeSession) return true;
    _logger.info("No need to use autologon, last session change: %s", common::toString(last));
    return false;
}

// Whoever has locked the computer finds nobody else signed in.
std::optional<common::AutologonCredentials::Entry> LoginController::findCredentials() {
    const auto state = common::util::getConsoleLogonState();
    const auto active = common::wts::GetSessionDomainAndUserName(consoleSession());
    _logger.info("station state: '%s', active user: '%s'", toString(state), text::toUtf8(active).c_str());
    if (!isUserAway(state)) return {};
    for (const auto& stored : _credentials.all()) {
        // They work from another computer, and would lose their desktop to the console.
        if ((state == StationState::Lock && stored.user != active) ||
            common::wts::IsAtRemoteDesktop(stored.user))
            continue;
        _logger.info("try to %s with user: '%s'", state == StationState::Lock ? "unlock" : "login",
                     text::toUtf8(stored.user).c_str());
        return stored;
    }
    return {};
}

void LoginController::useStoredCredentials() {
    if (std::exchange(_hasUsedStoredCredentials, true) || !findCredentials()) return;
    // With it, the logon screen shows what it can sign in with.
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

// Seconds have passed since the pick-up.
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
    _worker.run([command] { return common::util::executeCommand(command); },
                [this](bool isDone) {
                    if (isDone) _session.autologon(ISessionController::AutologonEvent::CredentialsInjected);
                });
}

void LoginController::onSessionControllerDone(const common::AttendedStopReason& reason) {
    _logger.info("onSessioncontrollerDone");
    if (!canOpen()) return;
    // Whoever takes the computer over finds neither a former technician's key nor a screen that he has
    // opened.
    const bool isTakenOver = reason.type == common::AttendedStopReasonType::ForcedSessionTakeover;
    if (!reason.cleanupNecessary && !isTakenOver)
        return _logger.info("Reason is not a cleanup reason: %s", common::toString(reason.type));
    if (hasKeyCredentials()) forgetKeyCredentials();

    const auto found = static_cast<StationState>(_params.getInt(param::WindowStationState, 0));
    if (!isUserAway(found) || found == common::util::getConsoleLogonState())
        return _logger.info("No need to restore session state.");
    if (_params.hasValue(param::SessionEnded)) {
        return _logger.warning("No need to restore session state: %s again, session was ended",
                               toString(found));
    }
    _params.setBool(param::SessionEnded, true);
    // A sign-out would end the agent under the session that is about to begin, and take the work of whoever
    // has come to sit there.
    restoreStation(isTakenOver || _hand.GetLastLocalTick() != 0 ? StationState::Lock : found);
}

void LoginController::restoreStation(StationState state) {
    const bool isLock = state == StationState::Lock;
    _logger.info(isLock ? "locking station" : "logout from station");
    const auto restore = [this, state, isLock] {
        const auto command = common::util::makeToolsCommand(isLock ? L"-Lock" : L"-Logoff", {});
        const bool isDone = !command.empty() && common::util::executeCommandInActiveSession(command);
        _logger.debug("Original state %s was applied with %s.", toString(state),
                      isDone ? "success" : "error");
        return isDone;
    };
    using Event = ISessionController::AutologonEvent;
    _worker.run(restore, [this, isLock](bool) {
        _session.autologon(isLock ? Event::StationLocked : Event::UserLoggedOff);
    });
}

// -- A credential key

void LoginController::onSessionControllerCheckV4Credentials(const std::shared_ptr<EncryptedString>& key) {
    // A colleague may help by the time that it has been tried.
    _guesses.take([this, key, sender = _rights.technician()] { retrieveCredentials(key, sender); });
}

void LoginController::retrieveCredentials(const std::shared_ptr<EncryptedString>& key,
                                          const std::string& sender) {
    _logger.info("Retrieving V4 credentials...");
    const auto credentials = std::make_shared<SignIn>();
    _worker.run(
        [this, key, credentials] { return _passwordPrivacy.retrieveUserCredentials(*key, *credentials); },
        [this, credentials, sender](bool isDone) {
            if (!isDone) return _logger.error("Could not write V4 credentials to SafeStore");
            _guesses.forgive();
            keepKeyCredentials(*credentials, sender);
            _logger.info("V4 credentials successfully retrieved");
            if (isLogonScreenShown()) startCheckingProvider();
        });
}

void LoginController::onSessionControllerInjectV4Credentials() {
    if (!isKeyOfUse()) return _session.sendVDKV4AutoLoginUnavailable();
    const auto credentials = std::make_shared<SignIn>();
    credentials->domain = readKeyCredential(domainKey);
    credentials->user = readKeyCredential(userKey);
    credentials->password = readKeyCredential(passwordKey);
    // They work from another computer, and would lose their desktop to the console.
    if (common::wts::IsAtRemoteDesktop(credentials->domain + L'\\' + credentials->user))
        return _session.sendVDKV4AutoLoginUnavailable();
    _logger.info("Initiating autologin through v4 credential provider");
    _worker.run([this, credentials] { return _passwordPrivacy.logonUser(*credentials); }, [](bool) {});
}

void LoginController::keepKeyCredentials(const SignIn& credentials, const std::string& sender) {
    _safeStore.setValue(domainKey, common::util::base64Encode(credentials.domain));
    _safeStore.setValue(userKey, common::util::base64Encode(credentials.user));
    _safeStore.setValue(passwordKey, common::util::base64Encode(credentials.password));
    _safeStore.setValue(credentialsStoredKey, sender);
}

std::wstring LoginController::readKeyCredential(const char* key) const {
    return common::util::base64DecodeToWString(_safeStore.getValue(key));
}

void LoginController::forgetKeyCredentials() {
    for (const auto* const key : {domainKey, userKey, passwordKey, credentialsStoredKey})
        _safeStore.removeValue(key);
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

// A colleague who takes over sends their own. Who is helped at a remote desktop has no business at the screen
// of others.
bool LoginController::isKeyOfUse() const {
    if (!hasKeyCredentials() || _safeStore.getValue(credentialsStoredKey) != _rights.technician())
        return false;
    const auto user = readKeyCredential(domainKey) + L'\\' + readKeyCredential(userKey);
    const helper::HelperParams params(_params);
    // Technicians type names in many ways.
    return !params.isSomebodyElses(user) || common::util::isSameUser(user, params.getWtsStartingUsername());
}

void LoginController::tellAvailability() {
    if (!_isProviderAvailable || !isKeyOfUse() || !isLogonScreenShown()) return;
    _session.sendVDKV4AutoLoginAvailable(readKeyCredential(domainKey), readKeyCredential(userKey));
}

} // namespace solvane::service
