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

// Lets the technician work on a computer that is locked, or where nobody is signed in. There are two ways:
//
// - A user has left their password with the agent. The tools program uses it when the session is picked up.
// - The technician's side sends a key to a user's name and password. They sign in when the technician asks
//   for it, while the library that knows them is at the logon screen.
//
// A screen that was opened so is closed again at the session's end. Lives on the main thread.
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

    // Has `enter` give a name and a password to the logon screen, and calls `onOpen` when that is open.
    void openScreen(std::function<bool()> enter, std::function<void()> onOpen);
    void closeScreen(StationState state);

    // With a stored password.
    bool mayUseAutologon();
    // Of the user that the screen waits for.
    std::optional<common::AutologonCredentials::Entry> findCredentials();
    void useStoredCredentials();
    void injectWhenProviderIsReady();
    void injectStoredCredentials();

    // With a key.
    bool hasKeyCredentials() const { return _safeStore.hasValue("VDKV4CredentialsStored"); }
    void retrieveCredentials(const std::shared_ptr<EncryptedString>& key);
    void keepKeyCredentials(const SignIn& credentials);
    std::wstring readKeyCredential(const char* key) const;
    void startCheckingProvider();
    // Whether it has changed since the last time.
    bool checkProvider();
    void tellAvailability();

    ISessionController& _session;
    const consent::TechnicianRights& _rights;
    common::ISafeStore& _safeStore;
    const common::AutologonCredentials _credentials{_safeStore};
    common::IParams& _params;
    common::Logger _logger{"LoginController"};
    const PasswordPrivacy _passwordPrivacy{_logger};
    common::events::IEventBus::Connection _sessionChanges;

    // Once is enough, also when the session is picked up again.
    bool _hasUsedStoredCredentials = false;
    std::atomic<bool> _isOpening = false;
    bool _isOver = false;
    bool _isChecking = false;
    // Those of a former lock screen end by themselves.
    int _checks = 0;
    bool _isProviderAvailable = false;
    bool _isErrorLogged = false;
    Worker _worker;
    // Those of other sessions count, too: a technician begins as many as they like.
    Guesses _guesses{_safeStore, _worker.queue()};
};

} // namespace solvane::service
