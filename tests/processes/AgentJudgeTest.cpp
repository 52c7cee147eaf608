#include <iterator>

#include <catch2/catch.hpp>

#include "support/Built.h"
#include "support/InstalledAgent.h"
#include "support/ServerProcess.h"

TEST_CASE("An agent keeps to what was agreed with its servers, whatever they send") {
    const ServerProcess judge("setpriv --pdeathsig TERM /usr/bin/python3 " +
                              built("tests/scripts/judge_agent.py") + " PORT " + built("authority"));
    const InstalledAgent client("https://127.0.0.1:" + std::to_string(judge.port()),
                                R"(,"HeartbeatPeriodInMs":200,"HeartbeatTimeoutInMs":2000)");
    trustAuthority();
    client.start(InstalledAgent::program, {"-RegisteredProcess"});

    const auto verdict = [&] {
        std::ifstream file(judge.folder() / "output");
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    CHECK(Installation::waitFor([&] { return verdict().find('\n') != std::string::npos; },
                                std::chrono::seconds(180)));
    CHECK(verdict() == "The agent is as agreed.\n");
}
