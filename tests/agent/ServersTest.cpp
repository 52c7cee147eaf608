// The agent's link and servers that fail it, over real connections. Its minute passes in two seconds: any
// faster, and it would give up servers that a busy computer only keeps from answering.

#include <optional>
#include <sstream>

#include <catch2/catch.hpp>

#include "common/params/Parameters.h"
#include "support/AgentLink.h"
#include "support/LogLines.h"
#include "support/StandIn.h"
#include "support/UserProxy.h"

TEST_CASE("The link comes back from servers that do not let it in, fall silent, or are gone") {
    const LogLines log(common::ILogger::Level::Warning);
    AgentLink link(30, 100);
    const StandIn servers;
    std::optional<StandIn> others(std::in_place);
    link.params.setValue(param::HeartbeatTimeoutInMs, "2000");
    link.params.setValue(param::WebsiteUrl, servers.url());

    // How often it has introduced itself.
    const auto visits = [](const StandIn& at) {
        std::istringstream output(at.output());
        int number = 0;
        for (std::string line; std::getline(output, line);)
            number += line.find("DeviceUpdate") != std::string::npos;
        return number;
    };
    const auto comes = [&](const StandIn& to, int times = 1) {
        const int before = visits(to);
        return link.platform.runUntil([&] { return visits(to) >= before + times; });
    };
    const auto stays = [&] {
        const int before = visits(servers);
        return !link.platform.runUntil([&] { return visits(servers) > before; }, std::chrono::seconds(2));
    };

    servers.tell("admit any");
    link.controller->start(servers.url());
    CHECK(comes(servers));
    servers.tell("admit none");
    servers.tell("cut");
    CHECK(comes(servers, 4));
    servers.tell("admit any");
    CHECK(comes(servers));
    CHECK(stays());

    const std::string silence = "heartbeat timeout";
    const int before = log.count(silence);
    servers.tell("silent");
    CHECK(link.platform.runUntil([&] { return log.count(silence) > before; }));
    CHECK(stays());
    servers.tell("back");
    CHECK(comes(servers));
    CHECK(stays());

    others->tell("admit any");
    servers.tell("move 1 " + others->url());
    CHECK(comes(*others));
    others.reset();
    CHECK(comes(servers));
    CHECK(stays());
}

TEST_CASE("A proxy whose password nobody knows holds the link no longer than it is on the way") {
    const LogLines log;
    AgentLink link(30, 100);
    const StandIn servers;
    servers.tell("admit any");
    const auto way = startSquid("basic");
    const auto home = startOpenProxy(way.port());
    ServerProcess office = startSquid("basic");
    setUserProxy("127.0.0.1:" + std::to_string(office.port()));
    // Only proxies know this name.
    const auto url = servers.url();
    link.controller->start("https://service.test" + url.substr(url.rfind(':')));
    // The question comes before the end of its connection.
    REQUIRE(link.platform.runUntil([&] { return log.count("drop event 'Disconnected'") > 0; }));

    setUserProxy("127.0.0.1:" + std::to_string(home.port()));
    office.stop();
    CHECK(link.platform.runUntil([&] { return servers.output().find("DeviceUpdate") != std::string::npos; }));
}
