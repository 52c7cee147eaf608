#include "session/SessionInitializer.h"

#include <catch2/catch.hpp>

#include "network/proxy/NetworkConnectivity.h"
#include "session/TestSession.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

TEST_CASE("A PIN leads to a session of the service, and nowhere else") {
    struct Case {
        const char* reply;
        int status;
    };
    const auto [reply, expected] = GENERATE(values<Case>({
        {R"({"SessionId":"4711","WebsocketUrl":"wss://127.0.0.1/session","More":1})", 201},
        {R"({"SessionId":"4711","WebsocketUrl":"wss://elsewhere.example/session"})", 0},
        {R"({"SessionId":"4711","WebsocketUrl":"wss://127.0.0.1@elsewhere.example/session"})", 0},
        {R"({"SessionId":"4711"})", 0},
        {R"({"SessionId":4711,"WebsocketUrl":"wss://127.0.0.1/session"})", 0},
        {R"(["SessionId"])", 0},
        {"It works!", 0},
    }));
    INFO(reply);
    TestPlatform platform;
    trustAuthority();
    const auto server = startNginx(
        std::string("location = /Applet/api/Sessions/v1/InitPrivateSession { return 200 '") + reply + "'; }");
    testsession::FakeLinks links;
    network::NetworkConnectivity connectivity;
    solvane::service::SessionInitializer initializer(*platform, links, connectivity);
    int status = -1;
    std::string session, address;
    REQUIRE(initializer.requestSessionParameters(
        "https://127.0.0.1:" + std::to_string(server.port()), "123456",
        [&](int result, const std::string& websocketUrl, const std::string& sessionId) {
            status = result;
            address = websocketUrl;
            session = sessionId;
        }));
    REQUIRE(platform.runUntil([&] { return status != -1; }));
    CHECK(status == expected);
    CHECK(session == (expected == 201 ? "4711" : ""));
    CHECK(address == (expected == 201 ? "wss://127.0.0.1/session" : ""));

    for (const auto* foreign : {"", "https://elsewhere.example", "https://127.0.0.1@elsewhere.example"})
        CHECK_FALSE(initializer.requestSessionParameters(foreign, "123456", {}));
}
