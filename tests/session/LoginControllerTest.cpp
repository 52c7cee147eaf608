#include "session/LoginController.h"

#include <catch2/catch.hpp>

#include "session/TestSession.h"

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
    const LoginController controller(*test.session, *test.rights, *test.safeStore, test.values,
                                     test.scheduler);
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
