// What another user of the same computer can hear of the client, and how far he gets when he tries to lead
// it.

#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <fstream>

#include <catch2/catch.hpp>

#include "platform/state/Accounts.h"
#include "platform/state/Sessions.h"
#include "platform/system/ProcessTable.h"
#include "support/Customer.h"
#include "support/ParameterFile.h"
#include "support/Reach.h"
#include "support/ScreenSession.h"
#include "support/SecretSearch.h"
#include "support/SupportSession.h"

namespace fs = std::filesystem;

namespace {

constexpr char client[] = "";
constexpr char stranger[] = "setpriv --reuid 65534 --regid 65534 --clear-groups ";

// What a shell says to the commands in that folder, errors too.
std::string run(const std::string& user, const fs::path& folder, const std::string& commands) {
    const auto script = fs::temp_directory_path() / ("commands-" + std::to_string(getpid()));
    std::ofstream(script) << "cd '" << folder.string() << "'\n" << commands;
    const auto output = outputOf(user + "sh '" + script.string() + "' 2>&1");
    fs::remove(script);
    return output;
}

// Tries every local socket below the folder, and names those that take him in.
constexpr char connect[] = R"(/usr/bin/python3 - <<'END'
import os, socket
for folder, folders, names in os.walk("."):
    for name in names:
        for kind in socket.SOCK_STREAM, socket.SOCK_SEQPACKET, socket.SOCK_DGRAM:
            try:
                socket.socket(socket.AF_UNIX, kind).connect(os.path.join(folder, name))
                print(name)
            except OSError:
                pass
END
)";

} // namespace

TEST_CASE("Another user of the computer learns nothing of a session, and leads the client nowhere") {
    // Only root can be somebody else.
    if (geteuid() != 0) return;
    const SupportSession session({"-regsvc"});
    const auto& machine = session.client.machine().folder();
    const auto data = session.client.folder() / "service";
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    // Clients often lie where others may look.
    fs::permissions(machine, fs::perms::others_read | fs::perms::others_exec, fs::perm_options::add);
    REQUIRE(session.client.waitForLog("VeyradeskService", "SessionController", "srv"));
    // Who knows the session's number can enter it in the customer's place.
    const SecretSearch number(parameterIn(session.client.folder() / "params.json", "SessionId"));
    REQUIRE(number.secret().size() > 10);
    // What has not been sent lies in files, and the logger process begins anew.
    session.technician("answer 503");
    const auto logger = session.client.waitForProcess("VeyradeskLoggerProcess.exe");
    kill(static_cast<pid_t>(logger), SIGKILL);
    session.client.waitForProcess("VeyradeskLoggerProcess.exe", logger);
    session.technician("cut");
    REQUIRE(Installation::waitFor([&] {
        int searched = 0;
        return !number.filesWith(data, searched).empty();
    }));
    std::ofstream(machine / "number") << number.secret();
    CHECK(run(stranger, machine, "grep -rlaFf number . 2> /dev/null") == "./number\n");
    CHECK(number.commandLine() == "");

    // Nothing of his can stand in the place of anything that the client reads, writes or waits for.
    fs::permissions(machine / "number", fs::perms::others_write, fs::perm_options::add);
    CHECK(run(stranger, machine, "find . -writable ! -type l 2> /dev/null") == "./number\n");
    CHECK(run(stranger, data, "").find("can't cd") != std::string::npos);

    CHECK(run(client, machine, connect).find("Attended_") != std::string::npos);
    CHECK(run(stranger, machine, connect) == "");
}

TEST_CASE("Nothing that runs for whoever sits at a computer knows its agent's secrets") {
    const Reach reach;
    const auto& machine = reach.machine;
    reach.install("1001");
    REQUIRE(reach.lists({"company 1001", "Windows 10"}));
    const auto settings = reach.folder("1001") / "unattended.json";
    const SecretSearch company(parameterIn(settings, "CompanyToken")),
        agent(parameterIn(settings, "DeviceToken"));
    REQUIRE(company.secret().size() > 10);
    REQUIRE(agent.secret().size() > 10);
    machine.play("user mallory standard");
    const auto tray = machine.waitForProcess("VeyradeskUnattendedUi.exe");
    machine.play("switch-user mallory");
    machine.waitForProcess("VeyradeskUnattendedUi.exe", tray);
    REQUIRE(reach.lists({"company 1001", "Windows 10"}));
    reach.service.tell("reach 1 Anna");

    // The tray, the windows, and a crash handler for each.
    const auto user = platform::consoleSession()->user->sid;
    std::vector<platform::RunningProcess> programs;
    REQUIRE(Installation::waitFor([&] {
        programs = platform::runningProcesses();
        const auto isElse = [&](const auto& process) {
            return process.identity.sid != user || process.executable.parent_path() != reach.folder("1001");
        };
        programs.erase(std::remove_if(programs.begin(), programs.end(), isElse), programs.end());
        return programs.size() == 4;
    }));
    // Who knows it gets the former user's chat.
    const SecretSearch session(parameterIn(reach.folder("1001") / "params.json", "SessionId"));
    REQUIRE(session.secret().size() > 10);
    for (const auto& program : programs) {
        INFO(program.executable);
        CHECK(session.inMemoryOf(program.id) == "");
        CHECK(company.inMemoryOf(program.id) == "");
        CHECK(agent.inMemoryOf(program.id) == "");
    }
    CHECK(company.commandLine() == "");
    CHECK(agent.commandLine() == "");

    // Its crash is reported all the same.
    kill(static_cast<pid_t>(machine.waitForProcess("VeyradeskUnattendedUi.exe")), SIGSEGV);
    REQUIRE(Installation::waitFor([&] { return !reach.service.crashReports().empty(); }));
    CHECK_THAT(reach.service.crashReports().front(),
               Catch::Contains("VeyradeskUnattendedUi.log") && !Catch::Contains("unattended.json"));
}
