// What another user of the same computer can hear of the client, and how far he gets when he tries to lead
// it.

#include <unistd.h>

#include <csignal>
#include <fstream>

#include <catch2/catch.hpp>

#include "support/Customer.h"
#include "support/ParameterFile.h"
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
    const auto data = session.client.folder() / "appdata";
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    // Clients often lie where others may look.
    fs::permissions(machine, fs::perms::others_read | fs::perms::others_exec, fs::perm_options::add);
    REQUIRE(Installation::waitFor([&] {
        return run(stranger, data, "cat VeyradeskService.srv.log").find("SessionController") !=
               std::string::npos;
    }));

    const auto restartLogger = [&] {
        const auto former = session.client.waitForProcess("VeyradeskLoggerProcess.exe");
        kill(static_cast<pid_t>(former), SIGKILL);
        session.client.waitForProcess("VeyradeskLoggerProcess.exe", former);
    };

    const auto secret = machine / "secret";
    std::ofstream(secret) << "untouched";
    fs::permissions(secret, fs::perms::owner_read | fs::perms::owner_write);
    const std::string forged = "CachedLogs_20200101__00_00_00_000.log";
    CHECK(run(stranger, data,
              "ln -s '" + secret.string() +
                  "' theirs.log\n"
                  "mkfifo UnattendedUpdater.csv\n"
                  "head -c 1000 /dev/zero > " +
                  forged) == "");

    session.technician("chat 1 /diag logupload");
    CHECK(customer::sees("file Finished VeyradeskService.log"));
    CHECK(customer::play("look").find("theirs.log") == std::string::npos);

    // Who knows the session's number can enter it in the customer's place.
    const SecretSearch number(parameterIn(session.client.folder() / "params.json", "SessionId"));
    REQUIRE(number.secret().size() > 10);
    // What has not been sent lies in files, and the logger process begins anew.
    session.technician("answer 503");
    restartLogger();
    session.technician("cut");
    REQUIRE(Installation::waitFor([&] {
        int searched = 0;
        return !fs::exists(data / forged) && !number.filesWith(data, searched).empty();
    }));
    std::ofstream(machine / "number") << number.secret();
    CHECK(run(stranger, machine, "grep -rlaFf number . 2> /dev/null") == "./number\n");
    CHECK(number.commandLine() == "");

    // A log that he has made, and exchanged for a link once it was in use.
    session.technician("back");
    CHECK(run(stranger, data,
              "touch -d tomorrow theirLoggerProcess.log && chmod 666 theirLoggerProcess.log") == "");
    const auto timesOwned = [&] {
        return outputOf("cat '" + data.string() + "'/*LoggerProcess*.log | grep -c 'Identified owner'");
    };
    const auto before = timesOwned();
    restartLogger();
    REQUIRE(Installation::waitFor([&] { return timesOwned() != before; }));
    const auto process = static_cast<pid_t>(session.client.waitForProcess("VeyradeskLoggerProcess.exe"));
    // It would remove the link with its next line.
    kill(process, SIGSTOP);
    CHECK(run(stranger, data, "ln -sf '" + secret.string() + "' theirLoggerProcess.log") == "");
    kill(process, SIGSEGV);
    kill(process, SIGCONT);
    REQUIRE(Installation::waitFor([&] { return !session.backend.crashReports().empty(); }));
    for (const auto& report : session.backend.crashReports())
        CHECK(report.find("untouched") == std::string::npos);

    CHECK(run(client, machine, connect).find("Attended_") != std::string::npos);
    CHECK(session.client.waitForLog("VeyradeskService", "Refused a connection to Attended_", "srv"));
    CHECK(run(stranger, machine, connect) == "");
    CHECK(run(client, machine, "cat secret") == "untouched");
}
