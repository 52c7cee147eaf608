#include "session/LoginController.h"

#include <optional>

#include <catch2/catch.hpp>

#include "common/params/Parameters.h"
#include "platform/machine/SessionChanges.h"
#include "platform/state/Sessions.h"
#include "session/TestSession.h"
#include "support/LogCapture.h"
#include "system/SessionStore.h"

using namespace testsession;

TEST_CASE("A key serves the technician who has sent it, through every interruption of the session") {
    constexpr struct {
        StopType reason;
        bool isKept;
    } ends[] = {
        {StopType::RcFailed, true},
        {StopType::SignOut, true},
        {StopType::SessionChange, true},
        {StopType::RestartAsService, true},
        {StopType::CustomerClose, false},
        {StopType::TechnicianClose, false},
        {StopType::ForcedSessionTakeover, false},
    };
    TestSession test;
    // The agent keeps more there.
    test.safeStore->setValue("Username", "anna");
    const LoginController controller(*test.session, *test.rights, *test.safeStore, *test.safeStore,
                                     test.values, test.scheduler);
    for (const auto& [reason, isKept] : ends) {
        INFO(common::toString(reason));
        test.safeStore->setValue("VDKV4Password", "secret");
        test.safeStore->setValue("VDKV4CredentialsStored", "1");
        test.session->notify(&ISessionControllerClient::onSessionControllerDone,
                             common::AttendedStopReason(reason));
        CHECK(test.safeStore->hasValue("VDKV4Password") == isKept);
        CHECK(test.safeStore->hasValue("VDKV4CredentialsStored") == isKept);
    }
}

TEST_CASE("A screen that was opened for a technician is locked when they no longer see it") {
    using Change = common::SessionChangeEvent;
    using State = common::util::WindowStationState;
    using Client = ISessionControllerClient;
    const LogCapture log;
    TestSession test;
    test.safeStore->setValue("VDKV4CredentialsStored", "1");
    // As the technician has found it.
    const auto logon = std::to_string(static_cast<int>(State::Logon));
    test.safeStore->setValue(param::WindowStationState, logon);
    const LoginController controller(*test.session, *test.rights, *test.safeStore, *test.safeStore,
                                     test.values, test.scheduler);
    auto isLockedAfter = [&, former = std::size_t{0}](int seconds) mutable {
        test.advance(seconds * 1000);
        const auto locks = log.find("locking station").size();
        return locks > std::exchange(former, locks);
    };
    const auto happens = [](Change change) {
        common::events::EventBus::instance().post(
            std::make_shared<common::events::LogonSessionChangeEvent>(change));
    };
    for (const auto obstacle : {consent::Obstacle::Asked, consent::Obstacle::NobodyHelps})
        test.rights->set(obstacle, false);
    test.session->notify(&Client::onSessionControllerPickedUp);
    CHECK_FALSE(isLockedAfter(60));

    test.session->notify(&Client::onSessionControllerConnecting, true);
    CHECK_FALSE(isLockedAfter(8));
    test.session->notify(&Client::onSessionControllerPickedUp);
    CHECK_FALSE(isLockedAfter(8));
    test.session->notify(&Client::onSessionControllerConnecting, true);
    CHECK(isLockedAfter(12));
    test.session->notify(&Client::onSessionControllerPickedUp);

    test.rights->say(consent::No::Paused);
    CHECK(isLockedAfter(12));
    // The session's end still signs out.
    happens(Change::Locked);
    CHECK(test.safeStore->getValue(param::WindowStationState) == logon);
}

TEST_CASE("A stored sign-in opens nothing that somebody has closed since the session's beginning") {
    using Change = common::SessionChangeEvent;
    using Client = ISessionControllerClient;
    const LogCapture log;
    TestSession test;
    common::AutologonCredentials(*test.safeStore).keep(L"VM\\anna", L"Sesam");
    for (const auto obstacle : {consent::Obstacle::Asked, consent::Obstacle::NobodyHelps})
        test.rights->set(obstacle, false);
    std::optional<LoginController> process;
    const auto start = [&] {
        process.reset();
        process.emplace(*test.session, *test.rights, *test.safeStore, *test.safeStore, test.values,
                        test.scheduler);
    };
    const auto happens = [](Change change) {
        common::events::EventBus::instance().post(
            std::make_shared<common::events::LogonSessionChangeEvent>(change));
    };
    auto isUsedAtPickUp = [&, former = std::size_t{0}]() mutable {
        test.session->notify(&Client::onSessionControllerPickedUp);
        const auto uses = log.find("active user: '").size();
        return uses > std::exchange(former, uses);
    };

    // Somebody works there.
    start();
    CHECK_FALSE(isUsedAtPickUp());
    // Once the client itself has locked it, until anybody comes.
    const auto isLockedByClient = [&] {
        test.safeStore->setValue(param::WindowStationState,
                                 std::to_string(static_cast<int>(common::util::WindowStationState::Lock)));
        test.session->notify(&Client::onSessionControllerConnecting, true);
        test.advance(60'000);
        happens(Change::Locked);
    };
    isLockedByClient();
    CHECK(isUsedAtPickUp());
    isLockedByClient();
    happens(Change::Unlocked);
    CHECK_FALSE(isUsedAtPickUp());

    REQUIRE(platform::signOut(platform::consoleSession()->id));
    test.safeStore->removeValue("ScreenTakenBack");
    start();
    CHECK(isUsedAtPickUp());
    CHECK_FALSE(isUsedAtPickUp());
    // Nor in the next process, which has not seen who came, but after the technician's restart.
    start();
    CHECK_FALSE(isUsedAtPickUp());
    process->onRestart();
    happens(Change::EndSession);
    start();
    CHECK(isUsedAtPickUp());
    // Which does not always come about.
    process->onRestart();
    happens(Change::SignedOut);
    start();
    CHECK_FALSE(isUsedAtPickUp());
    // Or comes later, by whoever has been there since.
    process->onRestart();
    happens(Change::Unlocked);
    happens(Change::Locked);
    happens(Change::EndSession);
    start();
    CHECK_FALSE(isUsedAtPickUp());
}

TEST_CASE("An opened screen is locked, also where nobody knows any more how it was found") {
    using State = common::util::WindowStationState;
    using Client = ISessionControllerClient;
    const bool isLost = GENERATE(false, true);
    CAPTURE(isLost);
    const LogCapture log;
    TestSession test;
    common::AutologonCredentials(*test.safeStore).keep(L"VM\\anna", L"Sesam");
    for (const auto obstacle : {consent::Obstacle::Asked, consent::Obstacle::NobodyHelps})
        test.rights->set(obstacle, false);
    common::ComputerParams kept;
    const auto answers = common::createSafeStore(kept);
    answers->setValue("ScreenTakenBack", "1");
    answers->setValue(param::WindowStationState, std::to_string(static_cast<int>(State::Lock)));
    if (isLost) {
        answers->clear();
        answers->setValue(common::SessionStore::lostKey, "1");
    }
    // The next process, while the screen is open for the technician.
    const LoginController controller(*test.session, *test.rights, *test.safeStore, *answers, test.values,
                                     test.scheduler);
    test.session->notify(&Client::onSessionControllerPickedUp);
    test.session->notify(&Client::onSessionControllerConnecting, true);
    test.advance(60'000);
    CHECK_FALSE(log.find("locking station").empty());
}
