#include "system/PerformanceCounters.h"

#include <catch2/catch.hpp>
#include <thread>

#include "platform/state/Settings.h"
#include "support/TestMachine.h"

using namespace platform;

TEST_CASE("The processors' shares make a whole, whatever the counters say") {
    const auto check = [](ProcessorShares shares, std::vector<double> expected) {
        CHECK(std::vector{shares.total, shares.idle, shares.privileged, shares.user} == expected);
    };
    check(toShares(40.26, 10), {40.3, 59.7, 10, 30.3});
    check(toShares(130, 20), {100, 0, 20, 80});
    check(toShares(30, 50), {30, 70, 30, 0});
    check(toShares(0, 0), {0, 100, 0, 0});

    // Each system has its counters.
    const TestMachine machine;
    for (const auto* version : {"10.0.19045", "6.1.7601"}) {
        REQUIRE(setSetting("system-version", version));
        WindowsProcessorUsage usage;
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(200);
        while (std::chrono::steady_clock::now() < end) continue;
        INFO(version);
        CHECK(usage.currentShares().total > 5);
    }
}
