/*
 * Starts a program that was never installed and expects exit code 1.
 */
#include "support/Installation.h"

#include <catch2/catch.hpp>

TEST_CASE("a process that is not built yet says so and fails") {
    const Installation client;
    CHECK(client.waitForExit(client.start("VeyradeskUnattendedRemover.exe")) == 1u);
}
