#include <fstream>

#include <catch2/catch.hpp>

#include "Text.h"
#include "common/params/JsonFileParams.h"
#include "support/Installation.h"

namespace {

constexpr auto service = "VeyradeskService.exe";
constexpr auto agent = "VeyradeskUnattended.exe";

// A backend that nobody answers for: the process lives all the same.
const Installation::Arguments registered{"-RegisteredProcess", "-BaseUrl", "https://127.0.0.1:9"};

std::string parameter(const Installation& client, const std::string& file, const std::string& key) {
    return common::JsonFileParams(text::toWide((client.folder() / file).string()),
                                  common::IParams::AccessLevel::ReadOnly)
        .getValue(key);
}

} // namespace

TEST_CASE("a main process hears the session being locked, and ends when it is asked to") {
    const Installation client("a client with blanks");
    const auto id = client.start(service, registered);
    REQUIRE(client.waitForLog(service, "start, url: 'https://127.0.0.1:9'"));

    client.play("lock");
    CHECK(client.waitForLog(service, "Session Change msg received: 7"));
    CHECK(client.waitForLog(service, "handleSessionChangeEvent: Locked"));
    client.play("unlock");
    CHECK(client.waitForLog(service, "handleSessionChangeEvent: Unlocked"));

    client.play("sign-out");
    CHECK(client.waitForExit(id) == 0u);
    CHECK(client.log(service).find("Stop Logger") != std::string::npos);
}

TEST_CASE("the first start writes what later ones keep") {
    const Installation client;
    std::ofstream(client.folder() / "unattended.json")
        << R"({"CompanyId": "acme", "InstallationId": "given"})";
    const auto start = [&](const Installation::Arguments& more = {}) {
        auto arguments = registered;
        arguments.insert(arguments.end(), more.begin(), more.end());
        const auto id = client.start(agent, arguments);
        REQUIRE(client.waitForLog(agent, "start, url"));
        client.play("sign-out");
        REQUIRE(client.waitForExit(id) == 0u);
        client.play("sign-in");
    };

    start({"-starterpid", "1"});
    CHECK(parameter(client, "mandatory.json", "InstallationId") == "given");
    CHECK(parameter(client, "mandatory.json", "ApplicationType") == "4");
    CHECK(parameter(client, "mandatory.json", "starterpid").empty());
    CHECK(parameter(client, "unattended.json", "SessionType") == "Unattended");
    const auto salt = parameter(client, "unattended.json", "Salt");
    CHECK(salt.size() == 16);

    start();
    CHECK(parameter(client, "unattended.json", "Salt") == salt);
}
