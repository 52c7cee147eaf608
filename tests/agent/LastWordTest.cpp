#include "agent/LastWord.h"

#include <chrono>

#include <catch2/catch.hpp>

#include "support/TestPlatform.h"

using consent::CustomersWord;
using consent::No;
using namespace std::chrono_literals;

TEST_CASE(
    "A no holds for the agent's next session as long as who said it can be there, in whichever client") {
    TestPlatform platform;
    const auto queue = platform.scheduler().createTaskQueue("Agent");
    const CustomersWord word;
    REQUIRE(word.keepRoom());
    word.forget();
    const bool isHere = GENERATE(true, false);
    const auto [age, isKept] = GENERATE(table<std::chrono::seconds, bool>({{1s, true}, {1h, false}}));
    // By a way that touches neither mouse nor keys: nothing has touched them here.
    const auto said = CustomersWord::Time::clock::now() - age;
    if (isHere) consent::Noes().add(No::Paused, said);
    solvane::unattended::LastWord last(*queue, [] { return 0; });
    // While it waits for the next session.
    if (!isHere) consent::Noes().add(No::Elsewhere, said);
    last.heedOthers();
    CHECK(word.hasRefusedAnybody() == isKept);
    word.forget();
}
