/*
 * Runs a real service process against a StandIn server and checks which log events reach that
 * server directly when the usual upload fails. The constructor of Client does the whole
 * preparation, from the parameters to the events that trigger an upload. Events arrive from other
 * processes, so the tests poll directEvents, and finally call end to check for an orderly exit.
 */
#include <algorithm>
#include <catch2/catch.hpp>
#include <csignal>
#include <fstream>

#include "support/Built.h"
#include "support/Installation.h"
#include "support/StandIn.h"

namespace {

constexpr auto service = "VeyradeskService.exe";

// A service process whose logger process reports to the monitoring server.
struct Client : Installation {
    explicit Client(const std::string& baseUrl, const Arguments& arguments = {"-RegisteredProcess"}) {
        trustAuthority();
        // The service process would start it, and it would start a service process of its own.
        std::filesystem::remove(folder() / "VeyradeskProcessChecker.exe");
        std::ofstream(folder() / "params.json")
            << R"({"SessionId":"4711","WebsocketUrl":"https://127.0.0.1:9","BaseUrl":")" << baseUrl << "\"}";
        process = start(service, arguments);
        // The service must be connected before the events are sent, or there might be nobody to
        // take them.
        REQUIRE(waitForLog(service, "Connected local socket"));
        // Enough events for an upload.
        const auto sender = folder() / "TelemetrySender";
        std::filesystem::copy_file(built("tests/TelemetrySender"), sender);
        REQUIRE(std::system(("'" + sender.string() + "' Updater 0 5 > /dev/null").c_str()) == 0);
    }
    // Asks the service to end with SIGTERM and expects exit code 0, so a crash during shutdown
    // fails the test.
    void end() const {
        kill(static_cast<pid_t>(process), SIGTERM);
        CHECK(waitForExit(process) == 0u);
    }

    unsigned process = 0;
};

// Keeps the events of this one facility; the server may hold others, which don't show that the
// direct way worked.
std::vector<std::string> directEvents(const StandIn& server) {
    auto events = server.events();
    const auto isOther = [](const std::string& event) {
        return event.find(R"("facility":"FoundationLog")") == std::string::npos;
    };
    events.erase(std::remove_if(events.begin(), events.end(), isOther), events.end());
    return events;
}

} // namespace

TEST_CASE("The monitoring server hears of a failed upload all the same") {
    const StandIn server;
    const Client client(server.url(), {"-RegisteredProcess", "-TestLoggerProcessFailedNetwork"});
    REQUIRE(Installation::waitFor([&] { return !directEvents(server).empty(); }));
    const auto event = directEvents(server).front();
    CAPTURE(event);
    CHECK(event.find(R"("level":"Fatal","app":"Service")") != std::string::npos);
    CHECK(event.find("Simulated Error") != std::string::npos);
    CHECK(event.find(R"("sessionId":"4711")") != std::string::npos);
    client.end();
}

TEST_CASE("What the monitoring server can't take directly either waits until it can") {
    const StandIn server;
    server.tell("answer 503");
    const Client client(server.url());
    // Proves that an upload was tried and refused, so the empty list below isn't just a matter of
    // being early.
    REQUIRE(client.waitForLog(service, "has been denied with the following status code: 503"));
    CHECK(directEvents(server).empty());
    server.tell("back");
    CHECK(Installation::waitFor([&] { return !directEvents(server).empty(); }));
    client.end();
}
