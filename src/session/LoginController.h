#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <set>
#include <string>

#include "common/events/SessionChangeEvent.h"
#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "common/tasks/ITaskScheduler.h"
#include "consent/TechnicianRights.h"
#include "screen/input/InputHook.h"
#include "session/Guesses.h"
#include "session/ISessionController.h"
#include "session/LentScreen.h"
#include "session/LogonScreen.h"
#include "session/PasswordPrivacy.h"
#include "session/Worker.h"
#include "system/AutologonCredentials.h"
#include "system/Users.h"

namespace solvane::service {

// Lets the technician work on a computer that is locked, or where nobody is signed in. There are two ways:
//
// - The agent has stored the user's credentials. The tools program uses them when the session is picked up
//   and puts the screen back after it.
// - The technician's side sends a key to the credentials. They sign in when the technician asks for it, while
//   the library that knows them is at the logon screen.
//
// A screen that they have opened is lent, and the technician keeps it open by seeing it.
//
// Lives on the main thread.
class LoginController final : private ISessionControllerClient {
public:
    // All must outlive the object.
    LoginController(ISessionController& session, consent::TechnicianRights& rights,
                    common::ISafeStore& safeStore, common::ISafeStore& sessionStore, common::IParams& params,
                    LentScreen& screen, common::ITaskScheduler& scheduler);
    ~LoginController() override;

    // In the safe store: when the customer had last touched the computer as they closed its screen. The next
    // process would not know.
    static constexpr char lastTouchKey[] = "LastTouch";

    // Forgets the key and puts the screen back, unless the next process goes on with the session.
    void onSessionControllerDone(const common::AttendedStopReason& reason) override;
    // The technician, who has taken the desktop, restarts the computer, and gets it back. That may still not
    // come about.
    void onRestart() { takeBack(GetTickCount64()); }
    // Whether the technician's page is connected.
    void setPageThere(bool isThere);

private:
    using StationState = common::util::WindowStationState;

    // ISessionControllerClient
    void onSessionControllerConnecting(bool) override { _isHelped = false; }
    void onSessionControllerPickedUp() override;
    void onSessionControllerCheckV4Credentials(const std::shared_ptr<EncryptedString>& key) override;
    void onSessionControllerInjectV4Credentials() override;

    void handleSessionChangeEvent(common::SessionChangeEvent change, bool isOurs);
    void leaveToUs();
    // Until a restart that was asked for when the computer had run for so long.
    void takeBack(std::uint64_t restart = 0);
    std::uint64_t awaitedRestart() const;
    // How people have left the screen, which is how the session leaves it.
    void keepState(StationState state);
    StationState keptState() const;
    // Every second.
    void watchScreen();

    // The technician may see it, or shows their own in its place.
    bool isForThem() const;
    bool mayOpen() const;
    // What it returns is for a failure, and comes by itself when nobody has signed in for a while: then it
    // goes on with what is next.
    std::function<void()> beginOpening(std::function<void()> next);

    // With stored credentials.
    bool isUntouchedFor(std::chrono::milliseconds time) const;
    // By the customer, also before this process.
    std::uint64_t lastTouch() const;
    std::uint64_t keptTouch() const;
    // False where nothing is left to them, or not yet.
    bool openWhatIsLeft();
    // Of whom the screen waits for.
    std::optional<common::AutologonCredentials::Entry> findCredentials();
    void useStoredCredentials();
    void injectWhenProviderIsReady();
    void injectStoredCredentials();
    bool canOpen() const { return hasKeyCredentials() || !_credentials.all().empty(); }

    // With a key.
    bool isKeyOfUse() const;
    bool hasKeyCredentials() const { return _safeStore.hasValue("VDKV4CredentialsStored"); }
    void retrieveCredentials(const std::shared_ptr<EncryptedString>& key, const std::string& sender);
    void keepKeyCredentials(const SignIn& credentials, const std::string& sender);
    std::wstring readKeyCredential(const char* key) const;
    void forgetKeyCredentials();
    void startCheckingProvider();
    // Whether it has changed since the last time.
    bool checkProvider();
    void tellAvailability();

    ISessionController& _session;
    consent::TechnicianRights& _rights;
    common::ISafeStore& _safeStore;
    const common::AutologonCredentials _credentials{_safeStore};
    // Outlives the process, also where the disk is full.
    common::ISafeStore& _sessionStore;
    common::IParams& _params;
    LentScreen& _screen;
    common::Logger _logger{"LoginController"};
    const PasswordPrivacy _passwordPrivacy{_logger};
    // Whoever touches mouse and keys here.
    const CQDMTerminalInputHookHelper _hand{this};
    LogonScreen _logonScreen;
    const std::uint64_t _start = GetTickCount64();

    // A stored sign-in may open the screen, once its user has gone: where nobody has come or gone since the
    // session's beginning, where the technician's restart has really happened, or where the client has just
    // locked it. That is for one time: a cable that is back opens nothing.
    bool _isLeftToUs = false;
    // The service has told on this link that somebody helps.
    bool _isHelped = false;
    bool _isPageThere = false;
    std::set<std::wstring> _tried;
    // They have begun the desktop that is there, and not only opened it.
    bool _hasSignedIn = false;
    bool _isChecking = false;
    bool _isRestAwaited = false;
    // Those of a former lock screen end by themselves.
    int _checks = 0;
    bool _isProviderAvailable = false;
    bool _isErrorLogged = false;
    Worker _worker;
    // Those of other sessions count, too: a technician begins as many as they like.
    Guesses _guesses{_safeStore, _worker.queue()};
};

} // namespace solvane::service
