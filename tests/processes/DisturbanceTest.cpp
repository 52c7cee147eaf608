// A support session to which something happens all the time, at random. What fails comes again with the same
// seed: TEST_SEED=4711 ./test --long Disturb

#include <csignal>
#include <cstdlib>
#include <iostream>
#include <random>
#include <thread>

#include <catch2/catch.hpp>

#include "support/Customer.h"
#include "support/SupportSession.h"

using namespace std::chrono_literals;

namespace {

unsigned chooseSeed() {
    const char* const given = std::getenv("TEST_SEED");
    return given ? static_cast<unsigned>(std::atoi(given)) : std::random_device()();
}

} // namespace

TEST_CASE("A session goes on, however often it is disturbed", "[.long]") {
    const auto seed = chooseSeed();
    std::cout << "TEST_SEED=" << seed << std::endl;
    std::mt19937 random(seed);
    const auto pick = [&](const std::vector<std::string>& all) { return all[random() % all.size()]; };

    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto& client = session.client;
    client.waitForProcess("VeyradeskUi.exe");

    const auto hang = [&] {
        const auto program = pick({"Service", "Ui", "ProcessChecker", "LoggerProcess"});
        client.play("freeze " + program);
        std::this_thread::sleep_for(std::chrono::seconds(random() % 4));
        client.play((random() % 2 ? "thaw " : "kill ") + program);
    };
    const std::vector<std::function<void()>> disturbances{
        [&] {
            client.play("kill " + pick({"Service", "Ui", "ProcessChecker", "LoggerProcess", "CrashHandler"}));
        },
        hang,
        [&] { session.technician("cut"); },
        [&] {
            session.technician("refuse " + pick({"1", "3", "6"}));
            session.technician("cut");
        },
        [&] {
            client.play("lock");
            client.play("unlock");
        },
        [&] {
            client.play("sign-out");
            client.play("sign-in");
        },
    };

    std::vector<std::string> lines;
    for (const auto end = std::chrono::steady_clock::now() + 1min; std::chrono::steady_clock::now() < end;) {
        disturbances[random() % disturbances.size()]();
        const auto& line = lines.emplace_back("Line " + std::to_string(lines.size()) + ".");
        session.technician("chat 1 " + line);
        std::this_thread::sleep_for(std::chrono::milliseconds(random() % 3000));
    }

    REQUIRE(customer::sees(lines.back()));
    for (const auto& line : lines) {
        INFO(line);
        CHECK(session.copies(line) == std::pair(1, 1));
    }
    customer::play("say Still here.");
    CHECK(session.copies("Still here.") == std::pair(1, 1));
    CHECK(session.backend.crashReports().empty());
    session.technician("end 1");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
}
