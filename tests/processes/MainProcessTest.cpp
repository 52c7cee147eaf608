#include <algorithm>
#include <csignal>
#include <fstream>
#include <iterator>
#include <thread>

#include <catch2/catch.hpp>

#include "support/InstalledAgent.h"
#include "support/ParameterFile.h"
#include "support/StandIn.h"
#include "text/Text.h"

using namespace std::chrono_literals;

namespace {

constexpr auto service = "VeyradeskService.exe";
constexpr auto agent = InstalledAgent::program;
constexpr auto processChecker = "VeyradeskProcessChecker.exe";

// A backend that nobody answers for: the process lives all the same.
const Installation::Arguments registered{"-RegisteredProcess", "-BaseUrl", "https://127.0.0.1:9",
                                         "-SessionId",         "4711",     "-WebsocketUrl",
                                         "https://127.0.0.1:9"};

void terminate(unsigned process) {
    kill(static_cast<pid_t>(process), SIGTERM);
}

bool runsNothing(const Installation& client) {
    const std::filesystem::directory_iterator files(client.folder());
    return std::none_of(begin(files), end(files),
                        [&](const auto& file) { return !client.running(file.path().filename()).empty(); });
}

bool hasHalfWrittenFiles(const Installation& client) {
    const std::filesystem::directory_iterator files(client.folder());
    return std::any_of(begin(files), end(files),
                       [](const auto& file) { return file.path().extension() == ".new"; });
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
    const InstalledAgent client;
    const auto start = [&](const Installation::Arguments& arguments) {
        const auto id = client.start(agent, arguments);
        REQUIRE(client.waitForLog(agent, "start, url"));
        client.play("sign-out");
        REQUIRE(client.waitForExit(id) == 0u);
        client.play("sign-in");
    };

    start({"-RegisteredProcess", "-starterpid", "1", "-InstallationId", "given"});
    CHECK(parameterIn(client.folder() / "mandatory.json", "InstallationId") == "given");
    CHECK(parameterIn(client.folder() / "mandatory.json", "ApplicationType") == "4");
    CHECK(parameterIn(client.folder() / "mandatory.json", "starterpid").empty());
    CHECK_FALSE(parameterIn(client.folder() / "mandatory.json", "CompanyToken").empty());
    CHECK(parameterIn(client.folder() / "unattended.json", "SessionType") == "Unattended");
    const auto salt = parameterIn(client.folder() / "unattended.json", "Salt");
    CHECK(salt.size() == 16);

    start({"-RegisteredProcess"});
    CHECK(parameterIn(client.folder() / "unattended.json", "Salt") == salt);
}

TEST_CASE("an offline agent is the customer's own application") {
    const StandIn servers;
    const InstalledAgent client(servers.url());
    const auto id = client.start(agent, {"-RegisteredProcess", "-Offline"});
    CHECK(client.waitForLog(agent, "Offline unattended mode, applet starter."));
    terminate(id);
    CHECK(client.waitForExit(id) == 0u);
    CHECK(parameterIn(client.folder() / "mandatory.json", "ApplicationType") == "6");
    CHECK(parameterIn(client.folder() / "unattended.json", "SessionType") == "Unattended");
    CHECK(servers.links().empty());
}

TEST_CASE("an agent that does not know its company takes it from its folder, before its service has a name") {
    const InstalledAgent client;
    std::ofstream(client.folder() / "unattended.json")
        << R"({"MonitoringToken":"token","WebsiteUrl":"https://127.0.0.1:9"})";
    REQUIRE(client.waitForExit(client.start(agent, {"-regsvc"})) == 0u);
    const auto process = client.waitForProcess(agent);
    CHECK(client.play("services").find("VDKRemoteSupport_1234567  running") != std::string::npos);
    // A service with another name would remove itself.
    client.play("restart");
    client.waitForProcess(agent, process);
    CHECK(client.play("services").find("VDKRemoteSupport_1234567  running") != std::string::npos);
}

TEST_CASE("an agent is one wherever an administrator has put it, and no service in a user's own folder") {
    const auto [place, isService] =
        GENERATE(table<std::string, bool>({{"../Tools/agent", true}, {"../users/anna/agent", false}}));
    const Installation client(place);
    std::filesystem::remove(client.folder() / "params.json");
    std::ofstream(client.folder() / "unattended.json")
        << R"({"CompanyId":"77","MonitoringToken":"token","WebsiteUrl":"https://127.0.0.1:9"})";
    REQUIRE(client.waitForExit(client.start(agent, {"-regsvc"})) == 0u);
    CHECK(client.waitForProcess(agent) > 0);
    CHECK((client.play("services").find("VDKRemoteSupport_77") != std::string::npos) == isService);
}

TEST_CASE("a launcher says how the registration went") {
    constexpr unsigned success = 0, consentDeclined = 1, alreadyRunning = 4, unknownError = 6;
    const Installation client;
    const auto launch = [&](const Installation::Arguments& arguments) {
        return client.waitForExit(client.start(service, arguments)).value_or(-1);
    };
    CHECK(launch({"-delsvc"}) == success);
    CHECK(client.log(processChecker).empty());

    client.play("set consent decline");
    CHECK(launch({"-regsvc"}) == success);
    CHECK(parameterIn(client.folder() / "params.json", "UserMode") == "1");
    const auto checker = client.waitForProcess(processChecker);
    // It ends whatever runs of the main process before it starts one, a launcher too.
    const auto session = client.waitForProcess(service);
    CHECK(launch({"-regsvc"}) == alreadyRunning);
    // User mode was the answer to the first refusal already.
    CHECK(launch({"-regsvc", "-starterpid", std::to_string(session)}) == consentDeclined);
    CHECK(client.running(processChecker) == std::vector{checker});

    terminate(checker);
    REQUIRE(client.waitForExit(checker));
    std::filesystem::remove(client.folder() / processChecker);
    CHECK(launch({}) == unknownError);
}

TEST_CASE("a main process copes with parameter files that are broken or can't be written") {
    const Installation client;
    const auto start = [&] {
        const auto id = client.start(service, registered);
        const bool hasStarted = client.waitForLog(service, "start, url");
        terminate(id);
        CHECK(client.waitForExit(id) == 0u);
        std::filesystem::remove(client.folder() / "appdata" / "VeyradeskService.log");
        return hasStarted;
    };
    CHECK(start());
    const auto installation = parameterIn(client.folder() / "params.json", "InstallationId");
    std::ofstream(client.folder() / "params.json") << R"({"SessionId": "47)";
    CHECK(start());
    CHECK(parameterIn(client.folder() / "mandatory.json", "InstallationId") == installation);

    for (const auto* file : {"params.json", "mandatory.json"}) {
        std::filesystem::remove(client.folder() / file);
        std::filesystem::create_directory(client.folder() / file);
    }
    CHECK(start());
    CHECK_FALSE(hasHalfWrittenFiles(client));
}

TEST_CASE("a main process leaves nothing behind, whenever it is told to end") {
    const Installation client;
    // With all its companions.
    std::ofstream(client.folder() / "params.json")
        << R"({"MonitoringToken": "token",)" << Installation::session << "}";
    for (std::chrono::milliseconds age(0); age < std::chrono::milliseconds(120); age += age / 4 + 4ms) {
        INFO(age.count() << " ms after its start");
        const auto id = client.start(service, registered);
        std::this_thread::sleep_for(age);
        terminate(id);
        std::this_thread::sleep_for(age / 8);
        // Someone who is in a hurry.
        terminate(id);
        CHECK(client.waitForExit(id, std::chrono::seconds(20)));
        CHECK(Installation::waitFor([&] { return runsNothing(client); }, std::chrono::seconds(20)));
    }
    // A process that was stopped before it could hear of it may have been writing; the next one cleans up.
    std::filesystem::remove(client.folder() / "appdata" / "VeyradeskService.log");
    const auto id = client.start(service, registered);
    REQUIRE(client.waitForLog(service, "start, url"));
    terminate(id);
    CHECK(client.waitForExit(id) == 0u);
    CHECK_FALSE(hasHalfWrittenFiles(client));
}
