#include "session/LoginController.h"

#include <algorithm>
#include <chrono>

#include "common/ScopedHandle.h"
#include "common/SystemError.h"
#include "session/CtrlAltDel.h"
#include "system/Commands.h"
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
// Since when it is being opened, or the following.
constexpr char openedKey[] = "ScreenOpened", opened[] = "0";
constexpr char pageGoneKey[] = "PageGone";

constexpr std::int64_t loadPeriodMs = 500;
constexpr int mostLoadChecks = 5;
constexpr std::uint64_t signInPatienceMs = 15'000;
// Until the system tells of it: the computer's domain may be slow.
constexpr std::uint64_t longestSignInMs = 120'000;
constexpr int providerPatienceMs = 2000;
constexpr std::int64_t providerCheckPeriodMs = 2000;
// Who has touched the computer so recently may come back: a stored sign-in does not open it, or they are
// asked.
constexpr std::chrono::minutes longestReturn(1);
// Between two keys of who doesn't type fast.
constexpr std::chrono::seconds longestHesitation(5);
// In seconds. A link may be lost for a moment.
constexpr int longestUnseen = 10;
// Before the technician sees a desktop, its windows have to come, and a question's time may have to pass.
constexpr int longestBeginning = 30;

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
                                 common::IParams& params, common::ITaskScheduler& scheduler)
    : _session(session),
      _rights(rights),
      _safeStore(safeStore),
      _sessionStore(sessionStore),
      _params(params),
      _unseen(-longestBeginning),
      _worker(scheduler.createTaskQueue("LoginController")) {
    _session.addObserver(this);
    const bool isLost = sessionStore.hasValue(common::SessionStore::lostKey);
    // It may be open for the technician alone.
    if (isLost && canOpen() && !sessionStore.hasValue(param::WindowStationState)) {
        keepState(StationState::Lock);
        sessionStore.setValue(openedKey, opened);
    }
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
    _sessionChanges = common::events::subscribeTo<common::events::LogonSessionChangeEvent>(
        [this](const auto& event) { handleSessionChangeEvent(event.change); });
    _worker.queue().push(
        [this](bool& runAgain, std::uint32_t) {
            runAgain = _sessionChanges.connected();
            if (runAgain) watchScreen();
        },
        1000);
}

LoginController::~LoginController() {
    _guesses.forgetWaiting();
    _sessionChanges.disconnect();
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
    // It may only be loaded anew.
    _unseen = longestUnseen - longestBeginning;
}

void LoginController::watchScreen() {
    openWhatIsLeft();
    // A technician could have the process crash before they use a key.
    const auto touch = lastTouch();
    if (touch != keptTouch() && _logonScreen.isUserAway())
        _safeStore.setValue(lastTouchKey, std::to_string(touch));
    const bool isForThem =
        _isHelped && _rights.mayWithout(consent::Obstacle::TechnicianShows, consent::Right::SeeScreen);
    const bool isSeen = isForThem && _isPageThere;
    _unseen = isSeen ? 0 : _unseen + 1;
    if (_unseen < longestUnseen) return;
    _unseen = 0;
    // Once their page is there, a stored sign-in may open it again.
    if (closeScreen() && isForThem) _sessionStore.setValue(pageGoneKey, "1");
}

bool LoginController::closeScreen() {
    // Whom it was opened for is still away. Somebody may have come while a process began, whom nobody has
    // told this one of.
    const bool isOpened = _sessionStore.hasValue(openedKey) && common::util::isUserAway(keptState()) &&
                          !common::util::isUserAway(common::util::getConsoleLogonState());
    if (!isOpened) return false;
    _logger.info("The technician no longer sees the screen that was opened for them");
    // Once they are back, they may open it again, also by the next process.
    _isLeftToUs = true;
    if (awaitedRestart() == 0) _sessionStore.removeValue(takenBackKey);
    _tried.clear();
    restoreStation(StationState::Lock);
    return true;
}

void LoginController::handleSessionChangeEvent(SessionChangeEvent change) {
    _logonScreen.heed(change);
    switch (change) {
        case SessionChangeEvent::Locked:
        case SessionChangeEvent::SignedOut:
            // Without credentials there is nothing to wait for.
            if (hasKeyCredentials()) startCheckingProvider();
            // The client had opened it and has locked it again: its user has neither come nor gone.
            if (change == SessionChangeEvent::Locked && std::exchange(_isLocking, false)) break;
            // The logon screen goes when a desktop opens that waited behind it.
            if (change == SessionChangeEvent::SignedOut && isOpening()) break;
            _sessionStore.removeValue(openedKey);
            // A restart signs out, too.
            takeBack(change == SessionChangeEvent::Locked ? 0 : awaitedRestart());
            keepState(change == SessionChangeEvent::Locked ? StationState::Lock : StationState::Logon);
            break;
        case SessionChangeEvent::Unlocked:
        case SessionChangeEvent::SignedIn: {
            _isChecking = _isProviderAvailable = _isLocking = false;
            const bool isOpenedByUs = isOpening();
            // Who has touched the computer meanwhile can be asked.
            if (isTouchedSinceOpening()) _rights.setOpenedUnattended(false);
            if (isOpenedByUs) _sessionStore.setValue(openedKey, opened);
            // Who has come to work there is not to lose it.
            if (!isOpenedByUs) {
                keepState(StationState::None);
                _sessionStore.removeValue(openedKey);
                takeBack();
            }
            _hasSignedIn |= isOpenedByUs && change == SessionChangeEvent::SignedIn;
            _unseen = -longestBeginning;
            break;
        }
        case SessionChangeEvent::ChangeSession:
            if (isOpening()) break;
            takeBack(awaitedRestart());
            // How the former user has left their desktop says nothing of the next one's.
            _sessionStore.removeValue(param::WindowStationState);
            break;
        default:
            break;
    }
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

std::uint64_t LoginController::openingStart() const {
    return text::toNumber<std::uint64_t>(_sessionStore.getValue(openedKey)).value_or(0);
}

bool LoginController::isTouchedSinceOpening() const {
    return _hand.GetLastLocalTick() > openingStart();
}

// Who has touched the computer meanwhile may have signed in themselves.
bool LoginController::isOpening() const {
    const auto longest = isTouchedSinceOpening() ? signInPatienceMs : longestSignInMs;
    const auto start = openingStart();
    return start != 0 && GetTickCount64() - start < longest;
}

std::function<void()> LoginController::beginOpening(std::function<void()> next) {
    const auto start = GetTickCount64();
    _sessionStore.setValue(openedKey, std::to_string(start));
    // Who has just been there may only have been locked out, and is asked.
    _rights.setOpenedUnattended(isUntouchedFor(longestReturn));
    // Whoever signs in then has come to the computer.
    const auto giveUp = [this, start, next = std::move(next)] {
        if (openingStart() != start) return;
        _rights.setOpenedUnattended(false);
        next();
    };
    _worker.queue().push([giveUp] { giveUp(); }, signInPatienceMs);
    return giveUp;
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
    if (!canOpen() && !_sessionStore.hasValue(openedKey)) return;
    // Whoever takes the computer over finds neither a former technician's key nor a screen that he has
    // opened.
    const bool isTakenOver = reason.type == common::AttendedStopReasonType::ForcedSessionTakeover;
    if (!reason.cleanupNecessary && !isTakenOver)
        return _logger.info("Reason is not a cleanup reason: %s", common::toString(reason.type));
    if (hasKeyCredentials()) forgetKeyCredentials();

    const auto found = keptState();
    const bool isOpen = isOpening() || found != common::util::getConsoleLogonState();
    if (!_sessionStore.hasValue(openedKey) || !common::util::isUserAway(found) || !isOpen)
        return _logger.info("No need to restore session state.");
    if (_params.hasValue(param::SessionEnded)) {
        return _logger.warning("No need to restore session state: %s again, session was ended",
                               toString(found));
    }
    _params.setBool(param::SessionEnded, true);
    // A sign-out would end the agent under the session that is about to begin, and take the work of whoever
    // had left it there, or has come to sit there.
    const bool isInUse = !_hasSignedIn || _hand.GetLastLocalTick() >= _start;
    // Nor is it watched any longer.
    _sessionChanges.disconnect();
    restoreStation(isTakenOver || isInUse ? StationState::Lock : found);
}

void LoginController::restoreStation(StationState state) {
    const bool isLock = state == StationState::Lock;
    _isLocking = isLock;
    _logger.info(isLock ? "locking station" : "logout from station");
    // A sign-in that is under way opens a desktop in a moment.
    constexpr std::uint64_t longestWaitMs = 10'000;
    const auto end = isOpening() && !isTouchedSinceOpening() ? openingStart() + longestWaitMs : 0;
    const auto restore = [this, state, isLock, end] {
        while (GetTickCount64() < end && isUserAway(common::util::getConsoleLogonState())) Sleep(100);
        const auto command = common::util::makeToolsCommand(isLock ? L"-Lock" : L"-Logoff", {});
        const bool isDone = !command.empty() && common::util::executeCommandInActiveSession(command);
        _logger.debug("Original state %s was applied with %s.", toString(state),
                      isDone ? "success" : "error");
        return isDone;
    };
    using Event = ISessionController::AutologonEvent;
    _worker.run(restore, [this, isLock](bool isDone) {
        _isLocking &= isDone;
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
    if (!mayOpen() || !isKeyTheirs()) return _session.sendVDKV4AutoLoginUnavailable();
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
                    if (isDone) return;
                    giveUp();
                    if (isOpening()) _sessionStore.setValue(openedKey, opened);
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

// A colleague who takes over sends their own.
bool LoginController::isKeyTheirs() const {
    return hasKeyCredentials() && _safeStore.getValue(credentialsStoredKey) == _rights.technician();
}

void LoginController::tellAvailability() {
    if (!_isProviderAvailable || !isKeyTheirs() || !isLogonScreenShown()) return;
    _session.sendVDKV4AutoLoginAvailable(readKeyCredential(domainKey), readKeyCredential(userKey));
}

} // namespace solvane::service
