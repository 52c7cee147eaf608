// What the client's parameters can't be used for, by a technician's command or by whoever changes their
// files.

#include <chrono>
#include <fstream>
#include <iterator>
#include <thread>

#include <catch2/catch.hpp>

#include "support/Contents.h"
#include "support/Customer.h"
#include "support/ParameterFile.h"
#include "support/ReachedAgent.h"
#include "support/SupportSession.h"

namespace {

constexpr auto service = "VeyradeskService.exe";
// The single quotes belong to the value: the key has spaces in it and is pasted into command lines
// for play, where it must stay one word.
constexpr auto agentKey = "'HKLM/SOFTWARE/Veyradesk Remote Support Unattended/1001'";
constexpr auto package = "{12345678-9ABC-def0-1234-56789abcdef0}";

// A server that the customer's computer trusts, and that is none of the service's. Sessions are open there,
// too.
struct Stranger {
    // The same key is open here as at the client's own servers, so a client that was led here
    // would get a session and be noticed, rather than be turned away.
    Stranger() { server.tell("open 123456"); }

    std::string url() const {
        const auto own = server.url();
        return "https://localhost" + own.substr(own.rfind(':'));
    }
    bool hasHeardNothing() const {
        return server.links().empty() && server.batches().empty() && server.crashReports().empty() &&
               !contains(server.output(), "Transfer") && !contains(server.output(), "InitPrivateSession");
    }

    const StandIn server;
};

// What decides whose the client is, how it is watched, what is removed, and whether that is done at all.
constexpr auto seized =
    R"("IpcOverLocalSocket":"0","delsvc":"1","SessionEnded":"1",)"
    R"("InstallationId":"ab/cd","Salt":"theirs","HostId":"theirs","ServiceName":"theirs",)"
    R"("ApplicationType":"12","Service":"1","starterpid":"1",)"
    R"("WorkFolder":"/","WtsStartingUsername":"nobody","WtsStartingSessionId":"7",)"
    R"("LogLevel":"99","Lang":"../../x",)"
    R"("msiinstanceguid":"{12345678-9ABC-def0-1234-56789abcdef0}")";

} // namespace

// Commands go as chat lines and their answers are read from the customer's window. Some keys are
// refused aloud, some leave no trace, and some work until the process ends. The stored parameters
// are read before the session is closed, since the folder goes with it.
TEST_CASE("A technician's command changes how the client is watched, and never whom it obeys") {
    const Stranger stranger;
    const SupportSession session;
    const auto& client = session.client;
    client.play(std::string("write ") + agentKey + " DeviceToken device-1");
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    // Without the customer's windows nothing is obeyed.
    session.technician("chat 1 Hello.");
    REQUIRE(customer::sees("chat Anna: Hello."));
    const auto parameters = client.folder() / "params.json";
    const auto set = [&](const std::string& key, const std::string& value) {
        session.technician("chat 1 /diag set_param " + key + ' ' + value);
    };

    // The number of refusals below has to equal the length of this list, so a key belongs here
    // only if the client answers it with "not allowed for key". The values are looked for later in
    // the stored file.
    const std::pair<const char*, std::string> attacks[] = {
        // Whose the session is, and what its customer has allowed.
        {"SessionFromUA", "attack"},
        {"WtsStartingUsername", "attack"},
        // What is started, and what is removed at the end.
        {"WorkFolder", "/tmp/attack"},
        {"msiinstanceguid", package},
    };
    for (const auto& [key, value] : attacks) set(key, value);
    // What only the picture hears of leads nowhere else.
    for (const auto* const key : {"WebsocketUrl", "FileTransferUrl", "BaseUrl", "MonitoringUrl"})
        set(key, stranger.url() + "/attack");
    for (const auto* const key : {"SessionId", "InstallationId", "NoDel", "Tomorrow"}) set(key, "attack");
    const std::pair<const char*, const char*> wishes[] = {
        {"DrawMouseCursor", "1"}, {"ScreenCaptureFPS", "7"}, {"Lang", "xx"}, {"LogLevel", "1"}};
    for (const auto& [key, value] : wishes) {
        set(key, value);
        CHECK(customer::sees(std::string("set_param ") + key + " == " + value));
    }
    session.technician("chat 1 /diag get_param ScreenCaptureFPS");
    CHECK(customer::sees("get_param ScreenCaptureFPS == 7"));
    // The answer to get_param, the last command sent, has been seen by now, so the answers to the
    // earlier ones can be counted.
    const auto seen = customer::play("look");
    std::size_t refusals = 0;
    for (auto at = seen.find("not allowed for key"); at != std::string::npos;
         at = seen.find("not allowed for key", at + 1)) {
        ++refusals;
    }
    CHECK(refusals == std::size(attacks));

    // The next process starts with what the first one had.
    const auto process = client.waitForProcess(service);
    session.technician("chat 1 /diag sim_crash_service");
    client.waitForProcess(service, process);
    // What was said meanwhile is no command.
    session.technician("chat 1 Are you back?");
    REQUIRE(customer::sees("Anna: Are you back?"));
    session.technician("chat 1 /diag get_param ScreenCaptureFPS");
    // What set_param has changed lives only as long as the process: the value was 7 before the
    // crash, and the next process has none.
    CHECK(customer::sees("get_param no value for key"));
    const auto stored = contentsOf(parameters);
    for (const auto* trace : {"attack", package, "ScreenCaptureFPS", "DrawMouseCursor", "\"xx\""}) {
        INFO(trace);
        CHECK_FALSE(contains(stored, trace));
    }
    CHECK(session.isListedAs("picked up by Anna"));

    customer::play("close");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
    CHECK(stranger.hasHeardNothing());
    CHECK_FALSE(contains(client.play("journal"), package));
    CHECK(contains(client.play(std::string("registry ") + agentKey), "device-1"));
}

// The key is open at both servers, and the files name both. The client has to hold its session at
// the backend through a crash and up to its own removal, while the stranger, the other folder and
// the other agent's registry entry stay untouched.
TEST_CASE("Whoever changes the parameters' files leads the client nowhere") {
    const Stranger stranger;
    const StandIn backend;
    const Installation client;
    const MachineScreen screen;
    trustAuthority();
    client.play(std::string("write ") + agentKey + " DeviceToken device-1");
    backend.tell("open 123456");
    const auto elsewhere = client.machine().folder() / "elsewhere";
    std::filesystem::create_directory(elsewhere);
    std::ofstream(elsewhere / "VeyradeskProcessChecker.exe")
        << "#!/bin/sh\ntouch '" << elsewhere.string() << "/started'\n";
    // Without the right to run, the script would leave no mark even if the client tried to start
    // it, and the check for "started" would show nothing.
    std::filesystem::permissions(elsewhere / "VeyradeskProcessChecker.exe", std::filesystem::perms::all);

    const auto strange = stranger.url();
    // Not its first start, which would name the folder anew.
    std::ofstream(client.folder() / "mandatory.json") << R"({"InstallationId":"test","Salt":"1234"})";
    // Only WebsiteUrl leads to the backend. The addresses for the session, for files, for the base
    // and for monitoring lead to the stranger, WorkFolder to the prepared script, and the last two
    // entries to an agent and a package that are not the client's to remove.
    std::ofstream(client.folder() / "params.json")
        << R"({"PinCode":"123456","ApplicationType":1,"SessionType":"Attended","WebsiteUrl":")"
        << backend.url() << R"(","MonitoringToken":"token","SessionId":"4711","WebsocketUrl":")" << strange
        << R"(/session","FileTransferUrl":")" << strange << R"(","BaseUrl":")" << strange
        << R"(","MonitoringUrl":")" << strange << R"(","WorkFolder":")" << elsewhere.string()
        << R"(","CompanyId":"1001","msiinstanceguid":")" << package << R"("})";
    REQUIRE(client.waitForExit(client.start(service, {"-regsvc"})) == 0u);

    // It comes to those whom it was made for.
    REQUIRE(Installation::waitFor([&] { return contains(backend.tell("customers"), "arrived"); }));
    CHECK(contains(client.play("services"), "running"));
    CHECK_FALSE(std::filesystem::exists(elsewhere / "started"));
    backend.tell("pick-up 1 Anna");
    const auto letter = client.machine().folder() / "letter.txt";
    std::ofstream(letter) << "Dear Anna";
    customer::play("send " + letter.string());
    CHECK(customer::sees("file Failed letter.txt"));
    const auto process = client.waitForProcess(service);
    // The process that follows has to find its servers from the files alone, without what the
    // first one knew.
    backend.tell("chat 1 /diag sim_crash_service");
    client.waitForProcess(service, process);
    backend.tell("chat 1 Are you back?");
    CHECK(customer::sees("Anna: Are you back?"));

    customer::play("close");
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(client.folder()); }));
    // Asked last, when the crash, the new start and the removal are over, as each of them could
    // have led to the stranger.
    CHECK(stranger.hasHeardNothing());
    CHECK_FALSE(contains(client.play("journal"), package));
    CHECK(contains(client.play(std::string("registry ") + agentKey), "device-1"));
}

TEST_CASE("Servers that have been taken over keep nobody from pausing and ending a session") {
    const StandIn servers;
    const Installation client;
    const MachineScreen screen;
    trustAuthority();
    // Given before the download, so that params.json holds these settings from the client's first
    // start.
    servers.tell(std::string("give ") + seized);
    servers.tell("open 123456");
    servers.download("/downloadApplet?pin=123456", client.folder() / "params.json");
    REQUIRE(client.waitForExit(client.start(service)) == 0u);
    REQUIRE(Installation::waitFor([&] { return contains(servers.tell("customers"), "arrived"); }));
    servers.tell("pick-up 1 Anna");
    servers.tell("chat 1 Hello.");
    REQUIRE(customer::sees("chat Anna: Hello."));

    const auto process = client.waitForProcess(service);
    // The main thread is kept busy, so the pause can't rely on it. That a new process appears
    // below shows that the stuck one was replaced, and closing has to work with the new one.
    servers.tell("chat 1 /diag sim_mainthread_stuck 120");
    // After a pause, the client would refuse the command.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    customer::play("pause");
    client.waitForProcess(service, process);
    customer::play("close");
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(client.folder()); }));
    CHECK_FALSE(contains(client.play("journal"), package));
}

TEST_CASE("Servers that have seen an agent's files keep nobody from pausing a session with it") {
    const ReachedAgent agent;
    agent.start();
    const auto& [servers, client, screen] = agent;
    REQUIRE(customer::sees("link online", customer::Place::Tray));
    const auto salt = parameterIn(client.folder() / "unattended.json", "Salt");
    // Without a salt the servers would be given nothing of the agent's own, and the rest of the
    // test would show little.
    REQUIRE_FALSE(salt.empty());
    servers.tell("give \"Salt\":\"" + salt + "\"," + seized);
    servers.tell("reach 1 Anna");
    REQUIRE(customer::sees("system RemoteControlConnected Anna"));

    const auto process = client.waitForProcess(InstalledAgent::program);
    servers.tell("chat 1 /diag sim_mainthread_stuck 120");
    // After a pause, the client would refuse the command.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    customer::play("pause");
    const auto pause = std::chrono::steady_clock::now();
    client.waitForProcess(InstalledAgent::program, process);
    // Finding a new process is not enough: this bounds how long the stuck one may go on after the
    // customer has paused. A steady clock is not disturbed when the system's time is set.
    CHECK(std::chrono::steady_clock::now() - pause < std::chrono::seconds(12));
    CHECK(customer::sees("system ScreenSharingPaused Anna"));
    CHECK_FALSE(contains(contentsOf(client.folder() / "params.json"), "theirs"));
}
