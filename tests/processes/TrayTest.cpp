// The agent's icon in the tray of whoever sits at the computer: real processes, a real X server, and a tray
// that comes with the system.

#include <catch2/catch.hpp>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <memory>

#include "support/ActAs.h"
#include "support/Built.h"
#include "support/Contents.h"
#include "support/InstalledAgent.h"
#include "support/MachineScreen.h"
#include "support/ScreenReader.h"
#include "support/ScreenSession.h"
#include "support/SecretSearch.h"
#include "support/StandIn.h"
#include "support/TrayHand.h"
#include "support/UserProxy.h"
#include "synchapi.h"
#include "system/ProgramStart.h"
#include "system/Services.h"
#include "text/Text.h"

namespace {

// One string serves as the user's password, as what is typed at the login and as what is searched
// for afterwards. A new value must not occur in a file by chance.
constexpr char secret[] = "Sesam-7731";

// Cuts before the first space or line break, so "alex\n" gives "alex". Where there is neither,
// substr gets npos and returns the whole text.
std::string onlyWord(const std::string& text) {
    return text.substr(0, text.find_first_of(" \n"));
}

// The members are built in the order of their declaration, whatever the initializer list says:
// servers first, because the agent's initializer reads their address. The screen is not in that
// list and is still built, between reader and tray.
struct Desk {
    explicit Desk(const std::string& program, const std::string& more = {},
                  const ServerProcess* proxy = nullptr)
        : agent(
              proxy ? "https://service.test" + servers.url().substr(servers.url().rfind(':')) : servers.url(),
              more),
          reader(program),
          tray(program) {
        trustAuthority();
        if (proxy) setUserProxy("127.0.0.1:" + std::to_string(proxy->port()));
        servers.tell("admit any");
        agent.play("set consent accept");
        agent.install(built("bin/" + program), program);
        reader.start();
    }

    bool sees(const std::string& text) const { return reader.reads(text); }

    const StandIn servers;
    const InstalledAgent agent;
    const ScreenReader reader;
    const MachineScreen screen;
    const TrayHand tray;
};

// A computer on which a customer is being helped, and with agents of several companies.
struct Computer {
    // The helper that is started ends with 0 and leaves another process of the same name at work.
    // The id of that one is what isSessionUntouched compares with.
    Computer() {
        trustAuthority();
        client.play("set consent accept");
        REQUIRE(client.waitForExit(client.start(helper)) == 0u);
        session = client.waitForProcess(helper);
    }

    // Takes the 20 characters behind "code " from the servers' answer; the 5 added to the position
    // skips that word and its space.
    void install(const std::string& company) const {
        const auto invitation = servers.tell("invite " + company);
        const auto code = invitation.substr(invitation.find("code ") + 5, 20);
        // The address stands in single quotes because the shell would take its question mark for a
        // pattern. std::system gives a wait status, which is 0 only if the package has ended with
        // 0.
        REQUIRE(std::system((built("tools/unattended-updater.exe") + " -settings '" + servers.url() +
                             "/unattendedSettings?code=" + code + "'")
                                .c_str()) == 0);
        REQUIRE(Installation::waitFor([&] { return isListed(company); }));
    }
    std::filesystem::path folder(const std::string& company) const {
        return client.machine().folder() / "Program Files/Veyradesk Remote Support Unattended" / company;
    }
    bool isListed(const std::string& company) const {
        return contains(servers.tell("devices"), "company " + company + ", Windows");
    }
    bool isInRegistry(const std::string& text) const { return contains(client.play("registry HKLM"), text); }
    // Folder, registry entry and processes have to be missing in one and the same look. What is
    // left otherwise is attached with UNSCOPED_INFO, which, unlike INFO, outlives this method and
    // so reaches the caller's failed check.
    bool isGone(const std::string& company) const {
        const bool isSo = Installation::waitFor([&] {
            return !std::filesystem::exists(folder(company)) && !isInRegistry(company) &&
                   !contains(client.play("processes"), folder(company).string());
        });
        if (!isSo) UNSCOPED_INFO(client.play("processes") + client.play("registry HKLM"));
        return isSo;
    }
    bool isSessionUntouched() const { return client.running(helper) == std::vector{session}; }

    static constexpr char helper[] = "VeyradeskService.exe";
    const StandIn servers;
    const Installation client;
    unsigned session = 0;
};

// As administrator; its exit code.
DWORD runRemover(const std::filesystem::path& folder, const std::wstring& arguments = {}) {
    common::ScopedHandle process;
    REQUIRE(common::util::startElevated(folder / "VeyradeskUnattendedRemover.exe", arguments, process));
    // Not 0 to begin with, so that a failed query can't pass for success. A remover that still
    // runs gives STILL_ACTIVE too.
    DWORD exitCode = STILL_ACTIVE;
    CHECK(WaitForSingleObject(process.get(), 60'000) == WAIT_OBJECT_0);
    CHECK(GetExitCodeProcess(process.get(), &exitCode));
    std::ifstream log(folder / "appdata/VeyradeskUnattendedRemover.log");
    UNSCOPED_INFO(std::string(std::istreambuf_iterator<char>(log), {}));
    return exitCode;
}

} // namespace

// Each step starts from the state that the one before has left: signed in at the proxy, cut off,
// logged in, killed, restarted, ended. The entries of the menu are the proof of each state, so no
// step can be moved alone.
TEST_CASE("The icon follows its agent whatever is killed, and keeps what the user signs in with") {
    const auto proxy = startSquid("basic");
    const Desk desk(InstalledAgent::tray, R"(,"LogLevel":0)", &proxy);
    const auto& agent = desk.agent;
    const auto user = onlyWord(agent.play("get user"));
    const auto typed = agent.machine().folder() / "typed";
    // The password reaches the command through a file and not as an argument. The file lies in the
    // folder that is searched at the end, so it has to go before, or the search would find the
    // test's own copy.
    std::ofstream(typed) << secret << std::endl;
    agent.play("password " + user + " < " + typed.string());
    std::filesystem::remove(typed);
    const SecretSearch password(secret);

    REQUIRE(agent.waitForExit(agent.start(InstalledAgent::program, {"-regsvc"})) == 0u);
    REQUIRE(desk.sees("label: Enter your proxy information. (127.0.0.1:"));
    REQUIRE(desk.reader.hasReadQuestion("text: Username:"));
    typeText("anna");
    pressKeys("Tab");
    typeText("geheim");
    pressKeys("Return");
    // Somebody who signs in gets the tray later than the icon.
    TrayHand::startTray();
    REQUIRE(desk.tray.isOffered("Status: Online (grey)"));
    CHECK(agent.waitForExit(agent.start(InstalledAgent::tray)) == 1u);

    desk.servers.tell("silent");
    desk.servers.tell("cut");
    CHECK(desk.tray.isOffered("Status: Offline (grey)"));
    desk.servers.tell("back");
    CHECK(desk.tray.isOffered("Status: Online (grey)"));

    desk.tray.choose("Store autologin credentials...");
    REQUIRE(desk.sees("label: Please enter your login information."));
    REQUIRE(desk.reader.hasFocus("password text: Password:"));
    // The wrong password comes first to show that a refusal leaves the window open: once the
    // message is closed, the focus is back in the field and the right one can be typed.
    typeText("wrong");
    pressKeys("Return");
    REQUIRE(desk.sees("label: Login failed with that username and password."));
    REQUIRE(desk.reader.hasReadQuestion("push button: OK"));
    pressKeys("Return");
    REQUIRE(desk.reader.hasFocus("password text: Password:"));
    typeText(secret);
    pressKeys("Return");
    REQUIRE(desk.tray.isOffered("Change autologin credentials..."));

    // Given the former id, waitForProcess waits for a process with another one, so the killed
    // program is not taken for its successor. The status has to be online again before the next is
    // killed.
    for (const auto* const program : {InstalledAgent::program, InstalledAgent::tray}) {
        const auto before = agent.waitForProcess(program);
        agent.play("kill " + std::to_string(before));
        agent.waitForProcess(program, before);
        CHECK(desk.tray.isOffered("Status: Online (grey)"));
    }
    agent.play("kill " + std::to_string(agent.waitForProcess("trayer")));
    REQUIRE(Installation::waitFor([&] { return agent.running("trayer").empty(); }));
    TrayHand::startTray();
    CHECK(desk.tray.isOffered("Status: Online (grey)"));
    agent.play("restart");
    CHECK(desk.tray.isOffered("Revoke autologin credentials"));
    desk.tray.choose("Revoke autologin credentials");
    CHECK(desk.tray.isOffered("Store autologin credentials..."));

    // The search finds nothing also where it has looked at nothing. The count tells the two apart:
    // more than 10 files must have been gone through.
    int searched = 0;
    for (const auto& file : password.filesWith(agent.machine().folder(), searched)) FAIL_CHECK(file.string());
    CHECK(searched > 10);
    CHECK(password.commandLine() == "");

    // Without the agent it has nothing to show.
    const auto tray = agent.waitForProcess(InstalledAgent::tray);
    // The loop above has shown that a killed agent comes back. With ProcessChecker gone first, it
    // has to stay away now, and the tray has to end with 0 within 30 seconds.
    agent.play("kill ProcessChecker");
    agent.play("kill Unattended");
    CHECK(agent.waitForExit(tray, std::chrono::seconds(30)) == 0u);
}

TEST_CASE("The tray tells of downloads, and bears whatever its agent says") {
    const ScreenReader reader(InstalledAgent::tray);
    const InstalledAgent agent;
    const MachineScreen screen("1280x800 --tray");
    reader.start();
    agent.install(built("bin/VeyradeskUnattendedUi.exe"), InstalledAgent::tray);
    agent.install(built("tests/SpokenService"), InstalledAgent::program);
    const auto program = (agent.folder() / InstalledAgent::program).string();
    // With exec, the program takes the place of the shell, so pclose waits for the program itself.
    // The "e" closes the pipe in programs started later; one that kept it open would keep this one
    // from seeing the end of its input.
    const std::unique_ptr<std::FILE, decltype(&pclose)> speaker(
        popen(("exec '" + program + "' > /dev/null").c_str(), "we"), &pclose);
    const auto say = [&](const std::string& line) {
        std::fputs((line + '\n').c_str(), speaker.get());
        std::fflush(speaker.get());
    };
    const auto tray = agent.start(InstalledAgent::tray);
    say(R"({"message":{"status":1,"$":"AppletDownloadStatus"}})");
    CHECK(reader.reads("Successfully downloaded Veyradesk by Ostrel."));
    say(R"({"message":{"status":3,"$":"AppletDownloadStatus"}})");
    CHECK(reader.reads("Invalid support key"));
    for (const auto* const line :
         {"garbage", "{}", R"({"message":7})", R"({"message":{"status":77,"$":"AppletDownloadStatus"}})",
          R"({"message":{"state":-1,"$":"ConnectionStateChanged"}})",
          R"({"message":{"description":"%1\u0000","$":"ProxyPasswordRequest"}})"})
        say(line);
    // A good message after the bad ones shows that the tray still listens. The unchanged id below
    // shows that it is the same process, and not one started anew after a crash.
    say(R"({"message":{"state":0,"$":"ConnectionStateChanged"}})");
    CHECK(TrayHand(InstalledAgent::tray).isOffered("Status: Online (grey)"));
    CHECK(agent.running(InstalledAgent::tray) == std::vector{tray});
}

TEST_CASE("A customer begins a session with a key, in the tray of the customer's own application") {
    constexpr auto program = "VeyradeskCustomerAttendedAppUi.exe";
    const Desk desk(program, R"(,"Offline":"1","LogLevel":0)");
    TrayHand::startTray();
    REQUIRE(desk.agent.waitForExit(desk.agent.start("VeyradeskCustomerAttendedApp.exe")) == 0u);
    // A wrong one is told.
    desk.tray.choose("Join a Session");
    REQUIRE(desk.reader.hasFocus("text: Enter support key:"));
    typeText("111111111");
    pressKeys("Return");
    CHECK(desk.sees("Invalid support key"));
    const SecretSearch key("583920174");
    desk.servers.tell("open " + key.secret());
    desk.tray.choose("Join a Session");
    REQUIRE(desk.reader.hasFocus("text: Enter support key:"));
    // Return is pressed after five of the nine digits. The window has to stay and keep them, so
    // that "58392" and "0174" make up 583920174.
    typeText("58392");
    pressKeys("Return");
    typeText("0174");
    pressKeys("Return");
    CHECK(desk.tray.isOffered("Join a Session (grey)"));
    CHECK(Installation::waitFor([&] { return contains(desk.servers.tell("customers"), "1 arrived"); }));
    desk.servers.tell("pick-up 1 Anna");
    desk.servers.tell("end 1");
    CHECK(desk.tray.isOffered("Join a Session"));
    int searched = 0;
    for (const auto& file : key.filesWith(desk.agent.folder(), searched)) FAIL_CHECK(file.string());
    CHECK(searched > 10);
}

TEST_CASE("Who uninstalls an agent in the tray is rid of it, and of nothing else") {
    const ScreenReader reader(InstalledAgent::tray);
    const Computer computer;
    const MachineScreen screen("1280x800 --tray");
    reader.start();
    const TrayHand tray(InstalledAgent::tray);
    // Settings that would put it out of sight.
    computer.servers.tell(
        R"(give "InstallationId":"ab/cd","IpcOverLocalSocket":"0",)"
        R"("ApplicationType":"12","ServiceName":"theirs","WorkFolder":"/","UpdatePeriodInMs":1)");
    computer.install("7001");
    const auto& client = computer.client;
    // Return alone would press the button that has the focus at first; Tab moves on to the one
    // that confirms.
    const auto confirm = [&] {
        tray.choose("Uninstall");
        REQUIRE(reader.reads("Are you sure you want to uninstall Veyradesk Remote Support?"));
        REQUIRE(reader.hasReadQuestion("dialog: Uninstall Veyradesk Remote Support?"));
        pressKeys("Tab Return");
    };
    const auto isLogged = [&](const std::string& text) {
        return Installation::waitFor([&] {
            std::ifstream log(computer.folder("7001") / "appdata/VeyradeskUnattendedUi.log");
            return contains({std::istreambuf_iterator<char>(log), {}}, text);
        });
    };

    client.play("set consent decline");
    confirm();
    // 1223 is ERROR_CANCELLED, which the system reports when its question for elevation is
    // declined. The agent has to stay listed then.
    CHECK(isLogged("Cannot execute uninstaller, errorcode:, 1223"));
    CHECK(computer.isListed("7001"));

    // While the system asks, the icon goes on, and nobody is asked twice.
    client.play("set consent ask");
    // The second confirmation comes while the question of the first is still open. One acceptance
    // follows, and no question may be left after it, as there would be if the second had asked
    // again.
    confirm();
    confirm();
    CHECK(tray.isOffered("Status: Online (grey)"));
    REQUIRE(Installation::waitFor([&] { return contains(client.play("consent"), "Remover"); }));
    client.play("consent accept");
    CHECK(computer.isGone("7001"));
    CHECK_FALSE(contains(client.play("consent"), "Remover"));
    CHECK(computer.servers.tell("devices").empty());
    CHECK(computer.servers.crashReports().empty());
    CHECK_FALSE(computer.isInRegistry("SolvaneCredProv"));
    CHECK(computer.isSessionUntouched());
}

// Three agents go three ways: the first is stopped and removed with its package, the second is
// stopped and keeps its files, the third still runs. The credential provider that they share may
// go only with the last.
TEST_CASE("An agent that does not run is removed as completely") {
    constexpr auto package = "{12345678-9ABC-DEF0-1234-56789ABCDEF0}";
    const Computer computer;
    const auto& client = computer.client;
    for (const auto* const company : {"7001", "7002", "7003"}) computer.install(company);
    const auto stop = [&](const std::string& company) {
        {
            const ActAs administrator(platform::systemIdentity());
            REQUIRE(common::serviceutils::StopService(L"VDKRemoteSupport_" + text::toWide(company),
                                                      computer.folder(company)));
        }
        // An agent that runs would write over it.
        const auto settings = (computer.folder(company) / "unattended.json").string();
        // The range 0,/{/ ends at the first line with a brace, so only the first brace of the file
        // is replaced: {"A":1} becomes {"msiinstanceguid":"...","A":1}, and the other settings
        // stay as they are.
        runOnHost("sed -i '0,/{/s/{/{\"msiinstanceguid\":\"" + std::string(package) + "\",/' '" + settings +
                  "'");
    };
    const auto countPackages = [&] {
        const auto journal = client.play("journal");
        int count = 0;
        for (auto at = journal.find(package); at != journal.npos; at = journal.find(package, at + 1)) ++count;
        return count;
    };

    stop("7001");
    // Nobody but an administrator changes anything.
    const auto before = client.play("services") + client.play("registry HKLM");
    const auto remover = '\'' + (computer.folder("7001") / "VeyradeskUnattendedRemover.exe").string() + '\'';
    // An exit status keeps only 8 bits, which is enough for ERROR_ACCESS_DENIED, a 5.
    CHECK(WEXITSTATUS(std::system(remover.c_str())) == ERROR_ACCESS_DENIED);
    CHECK(client.play("services") + client.play("registry HKLM") == before);
    CHECK(computer.isInRegistry("SolvaneCredProv"));
    CHECK(runRemover(computer.folder("7001")) == 0);
    CHECK(computer.isGone("7001"));
    CHECK_FALSE(contains(client.play("services"), "VDKRemoteSupport_7001"));
    CHECK(Installation::waitFor([&] { return countPackages() == 1; }));
    CHECK(computer.isInRegistry("SolvaneCredProv"));

    // The installer removes its package itself, and may want to keep the files.
    stop("7002");
    CHECK(runRemover(computer.folder("7002"), L"-msiuninstall 1 -NoDel") == 0);
    CHECK_FALSE(contains(client.play("services"), "7002"));
    CHECK(std::filesystem::exists(computer.folder("7002") / "VeyradeskUnattendedRemover.exe"));
    CHECK(computer.isListed("7003"));
    CHECK(runRemover(computer.folder("7003"), L"-msiuninstall 1") == 0);
    CHECK(computer.isGone("7003"));
    // The second agent's settings named the package too, but with -msiuninstall 1 the remover
    // leaves it alone. The one entry is still that of the first agent.
    CHECK(countPackages() == 1);
    CHECK_FALSE(computer.isInRegistry("SolvaneCredProv"));
    CHECK(computer.isSessionUntouched());
}
