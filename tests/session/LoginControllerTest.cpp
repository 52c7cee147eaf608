#include "session/LoginController.h"

#include <optional>

#include <catch2/catch.hpp>

#include "common/params/Parameters.h"
#include "platform/machine/SessionChanges.h"
#include "platform/state/Sessions.h"
#include "session/TestSession.h"
#include "support/Installation.h"
#include "support/LogCapture.h"
#include "system/HelperParams.h"
#include "text/Base64.h"
#include "text/Text.h"

using namespace testsession;
using Change = common::SessionChangeEvent;
using Client = ISessionControllerClient;

namespace {

// At a computer whose screen the test opens and closes.
struct AwayUser : TestSession {
    AwayUser() {
        for (const auto obstacle : {consent::Obstacle::Asked, consent::Obstacle::NobodyHelps})
            rights->set(obstacle, false);
    }

    // Another process goes on with what the former one has left.
    void start() {
        controller.reset();
        screen.reset();
        screen.emplace(screenQueue, machine.folder() / "lent");
        controller.emplace(*session, *rights, *safeStore, *safeStore, values, *screen, scheduler);
    }
    void pass(int seconds) {
        for (; seconds > 0; --seconds) {
            if (controller) advance(1000);
            screenQueue.advance(1000);
        }
    }
    // Since it was asked the last time.
    bool isLockedAfter(int seconds) {
        pass(seconds);
        const auto count = log.find("locking station").size();
        // The tools program, which is not there.
        REQUIRE(Installation::waitFor([&] { return log.find("Original state").size() == count; }));
        return count > std::exchange(locks, count);
    }
    static void happens(Change change) {
        common::events::EventBus::instance().post(
            std::make_shared<common::events::LogonSessionChangeEvent>(change));
    }

    const LogCapture log;
    ManualTaskQueue screenQueue;
    std::optional<LentScreen> screen;
    std::optional<LoginController> controller;
    std::size_t locks = 0;
};

} // namespace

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
    AwayUser test;
    // The agent keeps more there.
    test.safeStore->setValue("Username", "anna");
    test.start();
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
    AwayUser test;
    test.safeStore->setValue("VDKV4CredentialsStored", "1");
    test.happens(Change::SignedOut);
    test.start();
    // As the technician has found it.
    test.happens(Change::SignedOut);
    const auto found = test.safeStore->getValue(param::WindowStationState);
    const auto opens = [&] {
        test.screen->lend();
        test.happens(Change::SignedIn);
    };
    // They have never loaded their page, or closed it while nobody could hear of that.
    test.session->notify(&Client::onSessionControllerPickedUp);
    opens();
    CHECK_FALSE(test.isLockedAfter(35));
    CHECK(test.isLockedAfter(10));
    // There is no program that could do it, and it goes on trying.
    CHECK(test.isLockedAfter(12));
    test.controller->setPageThere(true);
    CHECK_FALSE(test.isLockedAfter(60));

    test.session->notify(&Client::onSessionControllerConnecting, true);
    CHECK_FALSE(test.isLockedAfter(8));
    test.session->notify(&Client::onSessionControllerPickedUp);
    CHECK_FALSE(test.isLockedAfter(8));
    test.session->notify(&Client::onSessionControllerConnecting, true);
    CHECK(test.isLockedAfter(12));
    test.session->notify(&Client::onSessionControllerPickedUp);
    // Their page is loaded anew, or they have closed it.
    test.controller->setPageThere(false);
    CHECK_FALSE(test.isLockedAfter(25));
    test.controller->setPageThere(true);
    CHECK_FALSE(test.isLockedAfter(60));
    test.controller->setPageThere(false);
    CHECK(test.isLockedAfter(35));
    test.controller->setPageThere(true);

    // Its user has taken the password back.
    test.safeStore->removeValue("VDKV4CredentialsStored");
    test.rights->say(consent::No::Paused);
    CHECK(test.isLockedAfter(12));
    test.happens(Change::Locked);
    CHECK_FALSE(test.isLockedAfter(60));
    // The session's end still signs out.
    CHECK(test.safeStore->getValue(param::WindowStationState) == found);
    test.session->notify(&Client::onSessionControllerDone,
                         common::AttendedStopReason(StopType::TechnicianClose));
    CHECK(Installation::waitFor([&] { return !test.log.find("logout from station").empty(); }));
}

TEST_CASE("An open screen is locked, whatever has become of the session and its process") {
    AwayUser test;
    test.start();
    test.screen->lend();
    SECTION("The next process hears of no session") {
        test.start();
    }
    SECTION("The session is over before it opens") {
        test.controller.reset();
        CHECK_FALSE(test.isLockedAfter(200));
        test.happens(Change::Unlocked);
    }
    SECTION("Who has just been there has time for the question") {
        test.safeStore->setValue(LoginController::lastTouchKey, std::to_string(GetTickCount64() - 1));
        test.session->notify(&Client::onSessionControllerPickedUp);
        test.happens(Change::Unlocked);
        CHECK_FALSE(test.isLockedAfter(90));
    }
    SECTION("Nobody is left after a restart that does not come about") {
        test.happens(Change::Unlocked);
        const auto reason = GENERATE(StopType::AgentRebootRequest, StopType::CustomerReboot);
        test.session->notify(&Client::onSessionControllerDone, common::AttendedStopReason(reason));
        CHECK(test.isLockedAfter(1));
    }
    CHECK(test.isLockedAfter(45));
    // Whoever signs in then has come to the computer.
    test.happens(Change::Locked);
    test.happens(Change::Unlocked);
    CHECK_FALSE(test.isLockedAfter(60));
}

TEST_CASE("A stored sign-in opens nothing that somebody has closed since the session's beginning") {
    AwayUser test;
    common::AutologonCredentials(*test.safeStore).keep(L"VM\\anna", L"Sesam");
    auto isUsed = [&, former = std::size_t{0}]() mutable {
        const auto uses = test.log.find("active user: '").size();
        return uses > std::exchange(former, uses);
    };
    const auto isUsedAtPickUp = [&] {
        test.session->notify(&Client::onSessionControllerPickedUp);
        return isUsed();
    };

    // Somebody works there.
    test.start();
    REQUIRE(Installation::waitFor([&] {
        test.settle();
        return test.safeStore->hasValue("ScreenTakenBack");
    }));
    CHECK_FALSE(isUsedAtPickUp());
    // Once the client itself has locked it, until anybody comes.
    const auto clientLocks = [&] {
        test.screen->lend();
        test.happens(Change::Unlocked);
        test.session->notify(&Client::onSessionControllerConnecting, true);
        // What comes right after that is the client's.
        int seconds = 0;
        while (!test.isLockedAfter(1)) REQUIRE(++seconds < 60);
        test.happens(Change::Locked);
    };
    test.happens(Change::Locked);
    clientLocks();
    test.controller->setPageThere(true);
    test.controller->setPageThere(false);
    CHECK_FALSE(isUsedAtPickUp());
    test.controller->setPageThere(true);
    test.pass(1);
    CHECK(isUsed());
    // Whoever has just touched it may come back, also where another process has seen that.
    clientLocks();
    test.safeStore->setValue(LoginController::lastTouchKey, std::to_string(GetTickCount64()));
    CHECK_FALSE(isUsedAtPickUp());
    test.safeStore->removeValue(LoginController::lastTouchKey);
    test.pass(1);
    CHECK(isUsed());
    clientLocks();
    test.happens(Change::Unlocked);
    CHECK_FALSE(isUsedAtPickUp());

    REQUIRE(platform::signOut(platform::consoleSession()->id));
    test.safeStore->removeValue("ScreenTakenBack");
    test.start();
    CHECK(isUsedAtPickUp());
    CHECK_FALSE(isUsedAtPickUp());
    // Nor in the next process, which has not seen who came.
    test.start();
    CHECK_FALSE(isUsedAtPickUp());
    // Who goes or switches before the first pick-up has been there.
    for (const auto change : {Change::SignedOut, Change::ChangeSession}) {
        test.safeStore->removeValue("ScreenTakenBack");
        test.start();
        test.happens(change);
        test.start();
        CHECK_FALSE(isUsedAtPickUp());
    }

    // The technician's restart brings them back, once it has come about.
    const auto restarts = [&] {
        const auto mark = test.safeStore->getValue("ScreenTakenBack");
        // All that this process can have run until then is less.
        if (mark != "0") test.safeStore->setValue("ScreenTakenBack", mark + "0");
        test.start();
    };
    test.controller->onRestart();
    test.happens(Change::EndSession);
    test.start();
    CHECK_FALSE(isUsedAtPickUp());
    test.controller->onRestart();
    test.happens(Change::SignedOut);
    test.happens(Change::ChangeSession);
    restarts();
    CHECK(isUsedAtPickUp());
    // Or comes later, by whoever has been there since.
    test.controller->onRestart();
    test.happens(Change::Unlocked);
    restarts();
    CHECK_FALSE(isUsedAtPickUp());
}

TEST_CASE("A client that was begun in a remote desktop signs in nobody but its own user") {
    AwayUser test;
    REQUIRE(platform::signOut(platform::consoleSession()->id));
    const auto domain = platform::putAccount(L"carl", false).domain;
    test.values.setValue(param::WtsStartingUsername, text::toUtf8(domain) + "\\carl");
    const auto mode =
        GENERATE(helper::HelperParams::RdpMode::RemoteDesktop, helper::HelperParams::RdpMode::Console);
    helper::HelperParams(test.values).setWtsRdpMode(mode);
    test.start();
    test.safeStore->setValue("VDKV4Domain", common::util::base64Encode(domain));
    test.safeStore->setValue("VDKV4CredentialsStored", test.rights->technician());
    const auto isSignedIn = [&](const wchar_t* user) {
        const auto former = test.log.find("Initiating autologin").size();
        test.safeStore->setValue("VDKV4Username", common::util::base64Encode(user));
        test.session->notify(&Client::onSessionControllerInjectV4Credentials);
        return test.log.find("Initiating autologin").size() > former;
    };
    CHECK(isSignedIn(L"ben") == (mode == helper::HelperParams::RdpMode::Console));
    // Technicians type names in many ways.
    CHECK(isSignedIn(GENERATE(L"carl", L"Carl")));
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
