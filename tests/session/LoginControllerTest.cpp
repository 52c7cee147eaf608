#include "session/LoginController.h"

#include <optional>

#include <catch2/catch.hpp>

#include "common/params/Parameters.h"
#include "session/TestSession.h"
#include "support/LogLines.h"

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

    const LogLines log;
    std::optional<LoginController> controller;
};

} // namespace

TEST_CASE("A key serves through every interruption of the session, and goes with it") {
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
    test.rights->set(consent::Obstacle::Refused, true);
    CHECK_FALSE(isUsedAtPickUp());
    test.rights->set(consent::Obstacle::Refused, false);
    CHECK(isUsedAtPickUp());
    CHECK_FALSE(isUsedAtPickUp());
    for (const auto change : {Change::SignedOut, Change::ChangeSession}) {
        test.values.setValue(param::LogonSessionChangeEvent, std::to_string(static_cast<int>(change)));
        test.start();
        CHECK_FALSE(isUsedAtPickUp());
    }
}

TEST_CASE("A locked screen that a technician has opened is locked again after the session, once") {
    AwayUser test;
    test.values.setValue(param::WindowStationState, "2");
    test.start();
    const auto isLockedAfter = [&](StopType reason) {
        const auto former = test.log.find("locking station").size();
        test.session->notify(&Client::onSessionControllerDone, common::AttendedStopReason(reason));
        // It goes on beside the main thread.
        test.start();
        return test.log.find("locking station").size() > former;
    };
    CHECK_FALSE(isLockedAfter(StopType::RcFailed));
    CHECK(isLockedAfter(StopType::TechnicianClose));
    CHECK_FALSE(isLockedAfter(StopType::TechnicianClose));
    // The next desktop is its user's own.
    test.values.setValue(param::WindowStationState, "2");
    test.happens(Change::SignedOut);
    CHECK_FALSE(isLockedAfter(StopType::TechnicianClose));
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
