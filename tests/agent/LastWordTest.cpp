#include "agent/LastWord.h"

#include <chrono>
#include <optional>

#include <catch2/catch.hpp>

#include "common/params/JsonFileParams.h"
#include "platform/machine/SessionChanges.h"
#include "session/LoginController.h"
#include "support/OtherClient.h"
#include "support/TestPlatform.h"
#include "system/Sessions.h"

using consent::CustomersWord;
using consent::No;
using namespace std::chrono_literals;

TEST_CASE(
    "A no holds for the agent's next session as long as who said it can be there, in whichever client") {
    TestPlatform platform;
    const auto queue = platform.scheduler().createTaskQueue("Agent");
    common::JsonFileParams values((platform.folder() / "answers.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite);
    const auto store = common::createSafeStore(values);
    const CustomersWord word;
    REQUIRE(word.keepRoom());
    word.forget();
    const bool isHere = GENERATE(true, false);
    enum Screen { Open, Closed, ClosedByClient };
    const auto [age, screen, isHelped, isKept] =
        GENERATE(table<std::chrono::seconds, Screen, bool, bool>({{1s, Open, false, true},
                                                                  {1h, Open, false, false},
                                                                  {1h, Open, true, true},
                                                                  {2min, Closed, false, false},
                                                                  {2min, ClosedByClient, false, true}}));
    // By another client, and they only watch.
    std::optional<OtherClient> client;
    if (isHelped) client.emplace(platform.folder() / "client");
    if (screen != Open) REQUIRE(platform::lockSession(common::wts::GetServedSession()));
    if (screen == ClosedByClient) store->setValue(solvane::service::LoginController::closedKey, "1");
    // By a way that touches neither mouse nor keys: nothing has touched them here.
    const auto said = CustomersWord::Time::clock::now() - age;
    if (isHere) consent::Noes().add(No::Paused, said);
    solvane::unattended::LastWord last(*queue, values, *store, [] { return 0; });
    // While it waits for the next session.
    if (!isHere) consent::Noes().add(No::Elsewhere, said);
    last.heedOthers();
    // Another client may have closed the screen.
    CHECK(word.hasRefusedAnybody() == (isKept || (!isHere && screen == Closed)));
    word.forget();
}
