#include "session/CtrlAltDel.h"

#include <catch2/catch.hpp>

#include "platform/state/Database.h"
#include "platform/state/Sessions.h"
#include "platform/system/Journal.h"
#include "session/TestSession.h"
#include "support/Installation.h"

TEST_CASE("The page of Ctrl+Alt+Del comes again five seconds after it has gone, if the customer likes") {
    testsession::TestSession test;
    for (const auto obstacle : {consent::Obstacle::Asked, consent::Obstacle::NobodyHelps})
        test.rights->set(obstacle, false);
    ManualScheduler scheduler;
    solvane::service::CtrlAltDelPage page(test.values, *test.rights, scheduler);
    auto& queue = *scheduler.queue;
    page.open();
    CHECK(queue.nextDelay() == 0);
    // The customer reads it for a while.
    platform::journal(platform::ctrlAltDel);
    queue.settle();
    REQUIRE(Installation::waitFor([&] { return queue.nextDelay() == 0; }));
    queue.advance(3000);
    page.open();
    CHECK(queue.nextDelay() > 0);
    platform::database::run("DELETE FROM journal");
    queue.advance(1000);
    CHECK_FALSE(queue.hasTasks());

    page.open();
    CHECK(queue.nextDelay() > 3000);
    CHECK(queue.nextDelay() <= 5000);
    test.rights->set(consent::Obstacle::Refused, true);
    queue.advance(5000);
    CHECK_FALSE(queue.hasTasks());
}
