/*
 * Checks when the screen may be shown: a technician must have picked up, the customer must agree,
 * and nothing may hold it back. A pause by the customer and a refusal are kept in the parameters
 * and outlast the object, while the pick-up has to be told anew.
 */
#include "remote-control/ScreenPermission.h"

#include <catch2/catch.hpp>

#include "common/params/JsonFileParams.h"
#include "support/TestMachine.h"

using rc::ScreenPermission;
using State = ScreenPermission::ScreenShareState;

TEST_CASE("The screen is shown while a technician helps and the customer agrees, also after a restart") {
    const TestMachine machine;
    common::JsonFileParams params((machine.folder() / "params.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite);
    // A second object on the same parameters plays the restarted program. It grants nothing until
    // it is told of the pick-up, whatever was stored.
    const auto isGrantedAfterRestart = [&] {
        ScreenPermission next(params);
        CHECK_FALSE(next.isGranted());
        next.setPickedUp(true);
        return next.isGranted();
    };
    ScreenPermission permission(params);
    permission.setScreenShare(State::CustomerStarted);
    CHECK_FALSE(permission.isGranted());
    permission.setPickedUp(true);
    CHECK(permission.isGranted());

    // Only CustomerResumed ends this pause; neither another state nor a new pick-up does.
    permission.setScreenShare(State::CustomerPaused);
    // None of these is the customer's word.
    for (const auto state : {State::CustomerStarted, State::TechnicianStarted, State::TechnicianEnded,
                             State::CustomerEnded, State::None}) {
        permission.setScreenShare(state);
        permission.setPickedUp(false);
        permission.setPickedUp(true);
        CHECK_FALSE(permission.isGranted());
    }
    CHECK_FALSE(isGrantedAfterRestart());
    permission.setScreenShare(State::CustomerResumed);
    CHECK(permission.isGranted());
    CHECK(isGrantedAfterRestart());

    // The technician's own pause is separate: its end brings back the customer's earlier consent.
    permission.setScreenShare(State::TechnicianStarted);
    CHECK_FALSE(permission.isGranted());
    permission.setScreenShare(State::TechnicianEnded);
    CHECK(permission.isGranted());

    // The refusal is read from the parameters at each question, so the existing object follows
    // without being told.
    params.setBool(ScreenPermission::declinedKey, true);
    CHECK_FALSE(permission.isGranted());
    CHECK_FALSE(isGrantedAfterRestart());
    params.setBool(ScreenPermission::declinedKey, false);
    CHECK(permission.isGranted());
}
