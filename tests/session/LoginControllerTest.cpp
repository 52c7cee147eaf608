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

    void start() {
        controller.reset();
        controller.emplace(*session, *rights, *safeStore, values, scheduler);
    }
    static void happens(Change change) {
        common::events::EventBus::instance().post(
            std::make_shared<common::events::LogonSessionChangeEvent>(change));
    }

    const LogCapture log;
    std::optional<LoginController> controller;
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

TEST_CASE("A stored sign-in is used once, and not where somebody has just signed out") {
    AwayUser test;
    common::AutologonCredentials(*test.safeStore).keep(L"VM\\anna", L"Sesam");
    const auto isUsedAtPickUp = [&] {
        const auto former = test.log.find("active user: '").size();
        test.session->notify(&Client::onSessionControllerPickedUp);
        return test.log.find("active user: '").size() > former;
    };
    test.start();
    test.rights->set(consent::Obstacle::Paused, true);
    CHECK_FALSE(isUsedAtPickUp());
    test.rights->set(consent::Obstacle::Paused, false);
    CHECK(isUsedAtPickUp());
    CHECK_FALSE(isUsedAtPickUp());
    for (const auto change : {Change::SignedOut, Change::ChangeSession}) {
        test.values.setValue(param::LogonSessionChangeEvent, std::to_string(static_cast<int>(change)));
        test.start();
        CHECK_FALSE(isUsedAtPickUp());
    }
}

TEST_CASE("A screen that a technician has found locked is locked again after the session, once") {
    AwayUser test;
    test.safeStore->setValue("VDKV4CredentialsStored", "1");
    test.values.setValue(param::WindowStationState, "2");
    test.start();
    const auto isLockedAfter = [&](StopType reason) {
        const auto former = test.log.find("locking station").size();
        test.safeStore->setValue("VDKV4CredentialsStored", "1");
        test.session->notify(&Client::onSessionControllerDone, common::AttendedStopReason(reason));
        return test.log.find("locking station").size() > former;
    };
    CHECK_FALSE(isLockedAfter(StopType::RcFailed));
    CHECK(isLockedAfter(StopType::TechnicianClose));
    CHECK_FALSE(isLockedAfter(StopType::TechnicianClose));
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
