#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string>

#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "common/tasks/ITaskScheduler.h"
#include "consent/TechnicianRights.h"
#include "session/Guesses.h"
#include "session/ISessionController.h"
#include "session/PasswordPrivacy.h"
#include "session/Worker.h"
#include "system/AutologonCredentials.h"
#include "system/Users.h"

namespace solvane::service {

// Signs a user in for the technician, where the computer is locked or nobody is signed in. There are two
// ways:
//
// - A user has left their password with the agent. The tools program uses it when the session is picked up.
// - The technician's side sends a key to a user's name and password. They sign in when the technician asks
//   for it, while the library that knows them is at the logon screen.
//
// At the end of the session the screen is closed again. Lives on the main thread.
class LoginController final : private ISessionControllerClient {
public:
    // All must outlive the object.
    LoginController(ISessionController& session, const consent::TechnicianRights& rights,
                    common::ISafeStore& safeStore, common::IParams& params,
                    common::ITaskScheduler& scheduler);
    ~LoginController() override;

    // Forgets the key and closes the screen, unless the next process goes on with the session.
    void onSessionControllerDone(const common::AttendedStopReason& reason) override;

private:
    using StationState = common::util::WindowStationState;

    // ISessionControllerClient
    void onSessionControllerPickedUp() override;
    void onSessionControllerCheckV4Credentials(const std::shared_ptr<EncryptedString>& key) override;
    void onSessionControllerInjectV4Credentials() override;

    void handleSessionChangeEvent(common::SessionChangeEvent change);

    // `enter` gives a name and a password to the logon screen. `onOpen` is called once the user is signed in.
    void openScreen(std::function<bool()> enter, std::function<void()> onOpen);
    void closeScreen(StationState state);

    // With a stored password.
    bool mayUseAutologon();
    // For the user whom the logon screen waits for.
    std::optional<common::AutologonCredentials::Entry> findCredentials();
    void useStoredCredentials();
    void injectWhenProviderIsReady();
    void injectStoredCredentials();

    // With a key.
    bool hasKeyCredentials() const;
    void retrieveCredentials(const std::shared_ptr<EncryptedString>& key);
    void keepKeyCredentials(const SignIn& credentials);
    std::wstring readKeyCredential(const char* key) const;
    void startCheckingProvider();
    // Returns whether the availability has changed since the last check.
    bool checkProvider();
    void tellAvailability();

    ISessionController& _session;
    const consent::TechnicianRights& _rights;
    common::ISafeStore& _safeStore;
    const common::AutologonCredentials _credentials{_safeStore};
    common::IParams& _params;
    common::Logger _logger{"LoginController"};
    const PasswordPrivacy _passwordPrivacy{_logger};

    // Not again at the next pick-up.
    bool _hasUsedStoredCredentials = false;
    std::atomic<bool> _isOpening = false;
    bool _isOver = false;
    bool _isChecking = false;
    // Counts the lock screens. The checks for a former one end by themselves.
    int _checks = 0;
    bool _isProviderAvailable = false;
    bool _isErrorLogged = false;
    Worker _worker;
    // Kept in the store of all sessions: a technician can begin a new one for each guess.
    Guesses _guesses{_safeStore, _worker.queue()};
    common::events::IEventBus::Connection _sessionChanges;
};

} // namespace solvane::service
