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
constexpr char takenBackKey[] = "ScreenTakenBack";
constexpr char pageGoneKey[] = "PageGone";

constexpr std::int64_t loadPeriodMs = 500;
constexpr int mostLoadChecks = 5;
constexpr std::int64_t signInPatienceMs = 15'000;
constexpr int providerPatienceMs = 2000;
constexpr std::int64_t providerCheckPeriodMs = 2000;
// Who has touched the computer so recently may come back: a stored sign-in does not open it, or they are
// asked.
constexpr std::chrono::minutes longestReturn(1);
// Between two keys of who doesn't type fast.
constexpr std::chrono::seconds longestHesitation(5);
// A link may be lost for a moment, and the technician's page be loaded anew. Before they see a desktop, its
// windows have to come, and a question's time may have to pass.
constexpr std::chrono::seconds longestLoss(10), longestReload(30), longestBeginning(40);

DWORD consoleSession() {
    const auto session = WTSGetActiveConsoleSessionId();
    return GetLastError() == ERROR_APP_WRONG_OS ? 0 : session;
}

bool hasUser() {
    return !common::wts::GetSessionDomainAndUserName(consoleSession()).empty();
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

LoginController::LoginController(ISessionController& session, consent::TechnicianRights& rights,
                                 common::ISafeStore& safeStore, common::ISafeStore& sessionStore,
                                 common::IParams& params, LentScreen& screen,
                                 common::ITaskScheduler& scheduler)
    : _session(session),
      _rights(rights),
      _safeStore(safeStore),
      _sessionStore(sessionStore),
      _params(params),
      _screen(screen),
      _worker(scheduler.createTaskQueue("LoginController")) {
    _session.addObserver(this);
    const bool isLost = sessionStore.hasValue(common::SessionStore::lostKey);
    // Whoever has come since a restart has not left it to us, though they have gone by now.
    const bool hasRestarted = GetTickCount64() < awaitedRestart();
    _isLeftToUs = hasRestarted ? !hasUser() : !isLost && !sessionStore.hasValue(takenBackKey);
    // Who has signed out while the computer runs on has not done it for the restart.
    if (!hasRestarted && awaitedRestart() != 0 && !hasUser()) takeBack();
    // Nor has who works there. This asks for every process.
    _worker.run([] { return hasUser() && !common::util::isUserAway(common::util::getConsoleLogonState()); },
                [this](bool isInUse) {
                    if (isInUse) takeBack();
                });
    _logonScreen.look();
    using Event = ISessionController::AutologonEvent;
    _screen.setListener(
        {[this](SessionChangeEvent change, bool isOurs) { handleSessionChangeEvent(change, isOurs); },
         [this] { leaveToUs(); },
         [this](StationState state) {
             _session.autologon(state == StationState::Lock ? Event::StationLocked : Event::UserLoggedOff);
         }});
    _worker.queue().push(
        [this](bool& runAgain, std::uint32_t) {
            runAgain = true;
            watchScreen();
        },
        1000);
}

LoginController::~LoginController() {
    _guesses.forgetWaiting();
    _screen.setListener({});
    _session.removeObserver(this);
}

void LoginController::onSessionControllerPickedUp() {
    _isHelped = true;
    const auto state = common::util::getConsoleLogonState();
    // After a restart, nobody has told that the screen is closed.
    const bool isClosedSince = isUserAway(state) && !isUserAway(keptState());
    if (!_sessionStore.hasValue(param::WindowStationState) || isClosedSince) keepState(state);
    if (!openWhatIsLeft() && hasKeyCredentials())
        isLogonScreenShown() ? startCheckingProvider() : _session.sendVDKV4AutoLoginUnavailable();
}

void LoginController::takeBack(std::uint64_t restart) {
    _isLeftToUs = false;
    _sessionStore.setValue(takenBackKey, std::to_string(restart));
}

std::uint64_t LoginController::awaitedRestart() const {
    return text::toNumber<std::uint64_t>(_sessionStore.getValue(takenBackKey)).value_or(0);
}

void LoginController::keepState(StationState state) {
    _logger.info("storing station state: '%s'", toString(state));
    _sessionStore.setValue(param::WindowStationState, std::to_string(static_cast<int>(state)));
}

LoginController::StationState LoginController::keptState() const {
    return static_cast<StationState>(_sessionStore.getInt(param::WindowStationState, 0));
}

void LoginController::setPageThere(bool isThere) {
    if (!std::exchange(_isPageThere, isThere) && !isThere) return;
    if (isThere) return (void)_sessionStore.removeValue(pageGoneKey);
    _sessionStore.setValue(pageGoneKey, "1");
    _screen.keepOpen(longestReload);
}

void LoginController::watchScreen() {
    openWhatIsLeft();
    // A technician could have the process crash before they use a key.
    const auto touch = lastTouch();
    if (touch != keptTouch() && _logonScreen.isUserAway())
        _safeStore.setValue(lastTouchKey, std::to_string(touch));
    if (isForThem() && _isPageThere) _screen.keepOpen(longestLoss);
}

bool LoginController::isForThem() const {
    return _isHelped && _rights.mayWithout(consent::Obstacle::TechnicianShows, consent::Right::SeeScreen);
}

void LoginController::handleSessionChangeEvent(SessionChangeEvent change, bool isOurs) {
    _logonScreen.heed(change);
    const bool isOpened = change == SessionChangeEvent::Unlocked || change == SessionChangeEvent::SignedIn;
    if (isOpened) {
        _isChecking = _isProviderAvailable = false;
        if (_screen.isTouched()) _rights.setOpenedUnattended(false);
        // Who has just been there is asked, and the question's time begins once they have gone.
        if (_isHelped)
            _screen.keepOpen(isUntouchedFor(longestReturn) ? longestBeginning
                                                           : longestBeginning + longestReturn);
    } else if (change != SessionChangeEvent::ChangeSession && hasKeyCredentials()) {
        // Without credentials there is nothing to wait for.
        startCheckingProvider();
    }
    _hasSignedIn = isOurs && (_hasSignedIn || change == SessionChangeEvent::SignedIn);
    if (isOurs) return;
    // Who has come to work there is not to lose it. A restart signs out, too.
    const bool isRestart =
        change == SessionChangeEvent::SignedOut || change == SessionChangeEvent::ChangeSession;
    takeBack(isRestart ? awaitedRestart() : 0);
    switch (change) {
        case SessionChangeEvent::Locked:
            return keepState(StationState::Lock);
        case SessionChangeEvent::SignedOut:
            return keepState(StationState::Logon);
        // How the former user has left their desktop says nothing of the next one's.
        case SessionChangeEvent::ChangeSession:
            return (void)_sessionStore.removeValue(param::WindowStationState);
        default:
            return keepState(StationState::None);
    }
}

// The technician no longer sees the screen, and the client closes it. Once they are back, they may open it
// again, also by the next process.
void LoginController::leaveToUs() {
    if (isForThem() && !_isPageThere) _sessionStore.setValue(pageGoneKey, "1");
    _isLeftToUs = true;
    if (awaitedRestart() == 0) _sessionStore.removeValue(takenBackKey);
    _tried.clear();
}

// -- Stored credentials

// Who sits at the logon screen signs in themselves: a technician who opened and closed the screen in turn
// would keep them from that.
bool LoginController::mayOpen() const {
    return _rights.may(consent::Right::Control) && isUntouchedFor(longestHesitation);
}

bool LoginController::isUntouchedFor(std::chrono::milliseconds time) const {
    const auto touch = lastTouch();
    return touch == 0 || std::chrono::milliseconds(GetTickCount64() - touch) > time;
}

std::uint64_t LoginController::lastTouch() const {
    return std::max(_hand.GetLastLocalTick(), keptTouch());
}

std::uint64_t LoginController::keptTouch() const {
    const auto kept = text::toNumber<std::uint64_t>(_safeStore.getValue(lastTouchKey)).value_or(0);
    // One from before a restart can lie ahead.
    return kept < GetTickCount64() ? kept : 0;
}

std::function<void()> LoginController::beginOpening(std::function<void()> next) {
    const auto start = _screen.lend();
    // Who has just been there may only have been locked out, and is asked.
    _rights.setOpenedUnattended(isUntouchedFor(longestReturn));
    const auto giveUp = [this, start, next = std::move(next)](bool hasFailed) {
        if (!_screen.isWaitingSince(start)) return;
        // Whoever signs in then has come to the computer.
        if (!hasFailed || _screen.cancel()) _rights.setOpenedUnattended(false);
        next();
    };
    _worker.queue().push([giveUp] { giveUp(false); }, signInPatienceMs);
    return [giveUp] { giveUp(true); };
}

bool LoginController::openWhatIsLeft() {
    if (!_isHelped || _sessionStore.hasValue(pageGoneKey) || !_isLeftToUs || _credentials.all().empty() ||
        !mayOpen() || !isUntouchedFor(longestReturn))
        return false;
    takeBack();
    useStoredCredentials();
    return true;
}

// Whoever has locked the computer finds nobody else signed in.
std::optional<common::AutologonCredentials::Entry> LoginController::findCredentials() {
    const auto state = common::util::getConsoleLogonState();
    const auto active = common::wts::GetSessionDomainAndUserName(consoleSession());
    _logger.info("station state: '%s', active user: '%s'", toString(state), text::toUtf8(active).c_str());
    if (!isUserAway(state)) return {};
    const bool isLocked = state == StationState::Lock;
    for (const auto& stored : _credentials.all()) {
        const auto user = text::toUtf8(stored.user);
        const bool isOthers = isLocked ? stored.user != active : !_rights.mayBegin(user);
        if (isOthers || !_rights.isFor(user) || _tried.count(stored.user)) continue;
        // They work from another computer, and would lose their desktop to the console.
        if (common::wts::IsAtRemoteDesktop(stored.user)) continue;
        _logger.info("try to %s with user: '%s'", isLocked ? "unlock" : "login", user.c_str());
        return stored;
    }
    return {};
}

void LoginController::useStoredCredentials() {
    if (!findCredentials()) return;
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
    if (!mayOpen()) return;
    const auto credentials = findCredentials();
    if (!credentials) return;
    const auto salt = _params.getValue(param::Salt);
    const auto quoted = [](const std::string& value) { return text::quoted(text::toWide(value)); };
    const auto command = common::util::makeToolsCommand(
        L"-InjectCredentials -Encrypted " + quoted(common::AutologonCredentials::seal(*credentials, salt)) +
            L" -Salt " + quoted(salt),
        {});
    if (command.empty()) return;
    _tried.insert(credentials->user);
    // The password was an old one; another user's may not be.
    const auto giveUp = beginOpening([this] { injectStoredCredentials(); });
    _worker.run([command] { return common::util::executeCommand(command); },
                [this, giveUp](bool isDone) {
                    if (!isDone) return giveUp();
                    _session.autologon(ISessionController::AutologonEvent::CredentialsInjected);
                });
}

void LoginController::onSessionControllerDone(const common::AttendedStopReason& reason) {
    _logger.info("onSessioncontrollerDone");
    _isHelped = false;
    // Its user may have taken their password back since.
    if (!canOpen() && !_screen.isLent() && !_hasSignedIn) return;
    using Type = common::AttendedStopReasonType;
    // Nobody may be left soon who would do it, also where the restart does not come about.
    if (reason.type == Type::ProcessCheckerInitiatedStop || reason.type == Type::AgentRebootRequest ||
        reason.type == Type::CustomerReboot)
        _screen.close();
    // Whoever takes the computer over finds neither a former technician's key nor a screen that he has
    // opened.
    const bool isTakenOver = reason.type == Type::ForcedSessionTakeover;
    if (!reason.cleanupNecessary && !isTakenOver)
        return _logger.info("Reason is not a cleanup reason: %s", common::toString(reason.type));
    if (hasKeyCredentials()) forgetKeyCredentials();

    const auto found = keptState();
    // A sign-out would end the agent under the session that is about to begin, and take the work of whoever
    // has come to sit there.
    const bool isSignOut =
        found == StationState::Logon && _hasSignedIn && !isTakenOver && _hand.GetLastLocalTick() < _start;
    if (!_screen.isLent() && !isSignOut) return _logger.info("No need to restore session state.");
    if (_params.hasValue(param::SessionEnded)) {
        return _logger.warning("No need to restore session state: %s again, session was ended",
                               toString(found));
    }
    _params.setBool(param::SessionEnded, true);
    isSignOut ? _screen.signOut() : _screen.close();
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
    if (!mayOpen() || !isKeyOfUse() || !isUserAway(common::util::getConsoleLogonState())) {
        // Who has just locked the screen may only be leaving.
        if (!std::exchange(_isRestAwaited, true)) {
            _worker.queue().push(
                [this](bool& runAgain, std::uint32_t) {
                    runAgain = _isRestAwaited = !isUntouchedFor(longestHesitation);
                    if (!runAgain) tellAvailability();
                },
                1000);
        }
        return _session.sendVDKV4AutoLoginUnavailable();
    }
    const auto credentials = std::make_shared<SignIn>();
    credentials->domain = readKeyCredential(domainKey);
    credentials->user = readKeyCredential(userKey);
    credentials->password = readKeyCredential(passwordKey);
    // They work from another computer, and would lose their desktop to the console.
    if (common::wts::IsAtRemoteDesktop(credentials->domain + L'\\' + credentials->user))
        return _session.sendVDKV4AutoLoginUnavailable();
    _logger.info("Initiating autologin through v4 credential provider");
    const auto giveUp = beginOpening([] {});
    _worker.run([this, credentials] { return _passwordPrivacy.logonUser(*credentials); },
                [this, giveUp](bool isDone) {
                    if (!isDone) giveUp();
                });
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
