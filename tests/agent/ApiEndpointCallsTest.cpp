#include "agent/ApiEndpointCalls.h"

#include <catch2/catch.hpp>

#include "support/LogLines.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

using solvane::unattended::ApiEndpointCalls;
using Status = ApiEndpointCalls::AwsRegionStatus;

namespace {

// Asks, and waits for the answer to each question.
struct Questions {
    explicit Questions(const std::string& configuration) : server(startNginx(configuration)) {
        trustAuthority();
    }

    std::string address(const std::string& path = {}) const {
        return "https://127.0.0.1:" + std::to_string(server.port()) + path;
    }
    template <typename Result>
    auto into(std::optional<std::pair<bool, Result>>& answer) {
        answer.reset();
        return [&answer](bool ok, const Result& result) {
            REQUIRE_FALSE(answer);
            answer.emplace(ok, result);
        };
    }
    template <typename Answer>
    void waitFor(const Answer& answer) {
        REQUIRE(platform.runUntil([&] { return answer.has_value(); }));
    }

    TestPlatform platform;
    const ServerProcess server;
    ApiEndpointCalls calls{*platform};
};

} // namespace

TEST_CASE("The agent asks its questions at the agreed addresses, and no secret of them is logged") {
    const LogLines log;
    Questions ask(R"(
        location / { return 200 '{"GetParamsUrl":"$request_uri","DownloadUrl":"$request_uri","url":"$request_uri"}'; }
        location /missing/ { return 404; }
        location /broken/ { return 500; })");

    std::optional<std::pair<bool, solvane::unattended::vdkcommands::DownloadApplet>> session;
    const auto requestSession = [&](const std::string& base, const std::string& pin) {
        REQUIRE(ask.calls.requestAppletDownloadParam(base, pin, ask.into(session)));
        ask.waitFor(session);
    };
    requestSession(ask.address(), "12 3&4");
    CHECK(session->second.GetParamsUrl ==
          "/Unattended/api/v1/GetAppletDownloadParam?pincode=12%203%264&platform=win");
    requestSession(ask.address(), "");
    CHECK(session->second.GetParamsUrl == "/Unattended/api/v1/GetAppletDownloadParam?platform=win");
    // No session has this key.
    requestSession(ask.address("/missing"), "4711");
    CHECK(session->first);
    CHECK_FALSE(session->second.GetParamsUrl);
    requestSession(ask.address("/broken"), "4711");
    CHECK_FALSE(session->first);

    std::optional<std::pair<bool, solvane::unattended::vdkcommands::UpdateYourself>> update;
    REQUIRE(ask.calls.requestUnattendedUpdateParams(ask.address(), ask.into(update)));
    ask.waitFor(update);
    CHECK(update->second.DownloadUrl ==
          "/Unattended/api/v1/GetUnattendedUpdateParam?version=5.11.0.2250&platform=win");

    std::optional<std::pair<bool, solvane::unattended::ExternalFeatureModuleUpdateParams>> package;
    REQUIRE(ask.calls.requestRemoteExecutionUpdateParams(ask.address("/runner/"), ask.into(package)));
    ask.waitFor(package);
    CHECK(package->second.url == "/runner/win-x86/latest.json");

    // Nothing is sent, and nobody is called.
    CHECK_FALSE(ask.calls.requestUnattendedUpdateParams("", ask.into(update)));
    CHECK_FALSE(ask.calls.requestZeroTrustVault("PRD", "geheim", [](bool, const auto&) { FAIL(); }));
    CHECK(log.waitFor("Zero trust backend is not known"));
    CHECK(log.count("4711") == 0);
}

TEST_CASE("The vault of keys is read leniently, by who has the token for it") {
    const auto [reply, count] = GENERATE(table<std::string, std::size_t>({
        {R"([{"id":3,"userId":"$http_authorization","addedAt":"$http_x_client_version","operation":300},7])",
         2},
        {"[]", 0},
        {"{}", 0},
    }));
    Questions ask("location = /entries { return 200 '" + reply + "'; }");
    ApiEndpointCalls calls(*ask.platform, {{"stg", ask.address()}});
    std::optional<std::pair<bool, std::vector<solvane::unattended::ZeroTrustVaultEntry>>> entries;
    REQUIRE(calls.requestZeroTrustVault("stg", "geheim", ask.into(entries)));
    ask.waitFor(entries);
    CHECK(entries->first == (count > 0));
    REQUIRE(entries->second.size() == count);
    if (count == 0) return;
    CHECK(entries->second[0].id == 3);
    CHECK(entries->second[0].userId == "Bearer geheim");
    CHECK(entries->second[0].addedAt == "Cpp/5.11.0.2250");
    CHECK(entries->second[0].operation == 0);
    CHECK(entries->second[1].userId.empty());
}

TEST_CASE("Replies of the service are taken for what they are") {
    const LogLines log;
    struct Reply {
        std::string body;
        bool isUpdate; // readable, with or without a newer version
        Status region;
    };
    const auto reply = GENERATE(values<Reply>({
        {"", true, Status::Unknown},
        {R"({"DownloadUrl":"https://x","NewVersion":"6","eu-1":true})", true, Status::Healthy},
        {R"({"eu-1":false})", true, Status::Unhealthy},
        {R"({"eu-1":"true"})", true, Status::Unknown},
        {R"({"DownloadUrl":7,"secret":"geheim"})", false, Status::Unknown},
        {R"({"DownloadUrl":"geheim)", false, Status::Unknown},
        {"[]", false, Status::Unknown},
        {"<html>Please log in</html>", false, Status::Unknown},
    }));
    CAPTURE(reply.body);
    Questions ask("location / { default_type text/plain; return 200 '" + reply.body + "'; }");

    std::optional<std::pair<bool, solvane::unattended::vdkcommands::UpdateYourself>> update;
    REQUIRE(ask.calls.requestUnattendedUpdateParams(ask.address(), ask.into(update)));
    ask.waitFor(update);
    CHECK(update->first == reply.isUpdate);
    CHECK(update->second.NewVersion == (reply.body.find("6") == std::string::npos ? "" : "6"));

    std::optional<Status> region;
    REQUIRE(ask.calls.requestAwsHealthCheck(ask.address("/health"), "eu-1",
                                            [&](Status status) { region = status; }));
    ask.waitFor(region);
    CHECK(region == reply.region);
    CHECK(log.count("geheim") == 0);
}
