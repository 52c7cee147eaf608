#include "session/LoginController.h"

#include <optional>

#include <catch2/catch.hpp>

#include "common/params/Parameters.h"
#include "platform/machine/SessionChanges.h"
#include "platform/state/Sessions.h"
#include "session/TestSession.h"
#include "support/Installation.h"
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
    test.safeStore->setValue("ScreenOpened", "1");
    LoginController controller(*test.session, *test.rights, *test.safeStore, *test.safeStore, test.values,
                               test.scheduler);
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
    // They have never loaded their page, or closed it while nobody could hear of that.
    test.session->notify(&Client::onSessionControllerPickedUp);
    CHECK_FALSE(isLockedAfter(35));
    CHECK(isLockedAfter(10));
    controller.setPageThere(true);
    CHECK_FALSE(isLockedAfter(60));

    test.session->notify(&Client::onSessionControllerConnecting, true);
    CHECK_FALSE(isLockedAfter(8));
    test.session->notify(&Client::onSessionControllerPickedUp);
    CHECK_FALSE(isLockedAfter(8));
    test.session->notify(&Client::onSessionControllerConnecting, true);
    CHECK(isLockedAfter(12));
    test.session->notify(&Client::onSessionControllerPickedUp);
    // Their page is loaded anew, or they have closed it.
    controller.setPageThere(false);
    CHECK_FALSE(isLockedAfter(25));
    controller.setPageThere(true);
    CHECK_FALSE(isLockedAfter(60));
    controller.setPageThere(false);
    CHECK(isLockedAfter(35));
    controller.setPageThere(true);

    // Its user has taken the password back.
    test.safeStore->removeValue("VDKV4CredentialsStored");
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
    auto& session = *test.scheduler.queue;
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
    auto isUsed = [&, former = std::size_t{0}]() mutable {
        const auto uses = log.find("active user: '").size();
        return uses > std::exchange(former, uses);
    };
    const auto isUsedAtPickUp = [&] {
        test.session->notify(&Client::onSessionControllerPickedUp);
        return isUsed();
    };

    // Somebody works there.
    start();
    REQUIRE(Installation::waitFor([&] {
        test.settle();
        return test.safeStore->hasValue("ScreenTakenBack");
    }));
    CHECK_FALSE(isUsedAtPickUp());
    // Once the client itself has locked it, until anybody comes.
    const auto clientLocks = [&] {
        test.safeStore->setValue("ScreenOpened", "1");
        test.safeStore->setValue(param::WindowStationState,
                                 std::to_string(static_cast<int>(common::util::WindowStationState::Lock)));
        test.session->notify(&Client::onSessionControllerConnecting, true);
        test.advance(60'000);
    };
    clientLocks();
    happens(Change::Locked);
    process->setPageThere(true);
    process->setPageThere(false);
    CHECK_FALSE(isUsedAtPickUp());
    process->setPageThere(true);
    test.advance(1000);
    CHECK(isUsed());
    // Whoever has just touched it may come back, also where another process has seen that.
    clientLocks();
    happens(Change::Locked);
    test.safeStore->setValue(LoginController::lastTouchKey, std::to_string(GetTickCount64()));
    CHECK_FALSE(isUsedAtPickUp());
    test.safeStore->removeValue(LoginController::lastTouchKey);
    test.advance(1000);
    CHECK(isUsed());
    clientLocks();
    happens(Change::Locked);
    happens(Change::Unlocked);
    CHECK_FALSE(isUsedAtPickUp());
    // That fails, as there is no tools program, and whoever sits there does it later.
    clientLocks();
    REQUIRE(Installation::waitFor([&] {
        test.settle();
        session.settle();
        return log.find("drop event 'Autologon'").size() == log.find("locking station").size();
    }));
    happens(Change::Locked);
    CHECK_FALSE(isUsedAtPickUp());

    REQUIRE(platform::signOut(platform::consoleSession()->id));
    test.safeStore->removeValue("ScreenTakenBack");
    start();
    CHECK(isUsedAtPickUp());
    CHECK_FALSE(isUsedAtPickUp());
    // Nor in the next process, which has not seen who came.
    start();
    CHECK_FALSE(isUsedAtPickUp());
    // Who goes or switches before the first pick-up has been there.
    for (const auto change : {Change::SignedOut, Change::ChangeSession}) {
        test.safeStore->removeValue("ScreenTakenBack");
        start();
        happens(change);
        start();
        CHECK_FALSE(isUsedAtPickUp());
    }

    // The technician's restart brings them back, once it has come about.
    const auto restarts = [&] {
        const auto mark = test.safeStore->getValue("ScreenTakenBack");
        // All that this process can have run until then is less.
        if (mark != "0") test.safeStore->setValue("ScreenTakenBack", mark + "0");
        start();
    };
    process->onRestart();
    happens(Change::EndSession);
    start();
    CHECK_FALSE(isUsedAtPickUp());
    process->onRestart();
    happens(Change::SignedOut);
    happens(Change::ChangeSession);
    restarts();
    CHECK(isUsedAtPickUp());
    // Or comes later, by whoever has been there since.
    process->onRestart();
    happens(Change::Unlocked);
    restarts();
    CHECK_FALSE(isUsedAtPickUp());
}

TEST_CASE("A sign-in that a crash has overtaken opens the screen for the technician alone") {
    using State = common::util::WindowStationState;
    const LogCapture log;
    TestSession test;
    test.safeStore->setValue("VDKV4CredentialsStored", "1");
    const auto locked = std::to_string(static_cast<int>(State::Lock));
    test.safeStore->setValue(param::WindowStationState, locked);
    // The former process has begun it.
    test.safeStore->setValue("ScreenOpened", std::to_string(GetTickCount64() - 100));
    const LoginController controller(*test.session, *test.rights, *test.safeStore, *test.safeStore,
                                     test.values, test.scheduler);
    common::events::EventBus::instance().post(
        std::make_shared<common::events::LogonSessionChangeEvent>(common::SessionChangeEvent::Unlocked));
    test.session->notify(&ISessionControllerClient::onSessionControllerDone,
                         common::AttendedStopReason(StopType::TechnicianClose));
    CHECK_FALSE(log.find("locking station").empty());
}

TEST_CASE("Who knows one password waits as long as others when they guess the next one") {
    common::ComputerParams store;
    ManualTaskQueue queue;
    Guesses guesses(store, queue);
    std::int64_t waited = 0;
    const auto tries = [&](bool isRight) {
        guesses.take([&] {
            if (isRight) guesses.forgive();
        });
        waited = queue.nextDelay();
        queue.advance(waited);
    };
    for (int right = 0; right < 20; ++right) tries(true);
    CHECK(waited == 0);
    for (int wrong = 0; wrong < 8; ++wrong) {
        tries(false);
        tries(true);
    }
    CHECK(waited >= 60'000);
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
    answers->setValue("ScreenOpened", "1");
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
