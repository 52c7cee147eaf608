// The agent's icon in the tray of whoever sits at the computer: real processes, a real X server, and a tray
// that comes with the system.

#include <catch2/catch.hpp>
#include <fstream>

#include "support/Built.h"
#include "support/InstalledAgent.h"
#include "support/MachineScreen.h"
#include "support/ScreenReader.h"
#include "support/SecretSearch.h"
#include "support/StandIn.h"
#include "support/TrayHand.h"
#include "support/UserProxy.h"

namespace {

constexpr char secret[] = "Sesam-7731";

bool contains(const std::string& text, const std::string& part) {
    return text.find(part) != std::string::npos;
}

std::string onlyWord(const std::string& text) {
    return text.substr(0, text.find_first_of(" \n"));
}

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

} // namespace

TEST_CASE("The icon follows its agent whatever is killed, and keeps what the user signs in with") {
    const auto proxy = startSquid("basic");
    const Desk desk(InstalledAgent::tray, R"(,"LogLevel":0)", &proxy);
    const auto& agent = desk.agent;
    const auto user = onlyWord(agent.play("get user"));
    const auto typed = agent.machine().folder() / "typed";
    std::ofstream(typed) << secret << std::endl;
    agent.play("password " + user + " < " + typed.string());
    std::filesystem::remove(typed);
    const SecretSearch password(secret);

    REQUIRE(agent.waitForExit(agent.start(InstalledAgent::program, {"-regsvc"})) == 0u);
    REQUIRE(desk.sees("label: Enter your proxy information. (127.0.0.1:"));
    pressKeys("Tab");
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
    typeText("wrong");
    pressKeys("Return");
    REQUIRE(desk.sees("label: Login failed with that username and password."));
    pressKeys("Return");
    typeText(secret);
    pressKeys("Return");
    REQUIRE(desk.tray.isOffered("Change autologin credentials..."));

    for (const auto* const program : {InstalledAgent::program, InstalledAgent::tray}) {
        const auto before = agent.waitForProcess(program);
        agent.play("kill " + std::to_string(before));
        agent.waitForProcess(program, before);
        CHECK(desk.tray.isOffered("Status: Online (grey)"));
    }
    agent.play("kill trayer");
    TrayHand::startTray();
    CHECK(desk.tray.isOffered("Status: Online (grey)"));
    agent.play("restart");
    CHECK(desk.tray.isOffered("Revoke autologin credentials"));
    desk.tray.choose("Revoke autologin credentials");
    CHECK(desk.tray.isOffered("Store autologin credentials..."));

    int searched = 0;
    for (const auto& file : password.filesWith(agent.machine().folder(), searched)) FAIL_CHECK(file.string());
    CHECK(searched > 10);
    CHECK(password.commandLine() == "");

    // Without the agent it has nothing to show.
    const auto tray = agent.waitForProcess(InstalledAgent::tray);
    agent.play("kill ProcessChecker");
    agent.play("kill Unattended");
    CHECK(agent.waitForExit(tray, std::chrono::seconds(30)) == 0u);
}

TEST_CASE("A customer begins a session with a key, in the tray of the customer's own application") {
    constexpr auto program = "VeyradeskCustomerAttendedAppUi.exe";
    const Desk desk(program, R"(,"Offline":"1","LogLevel":0)");
    TrayHand::startTray();
    REQUIRE(desk.agent.waitForExit(desk.agent.start("VeyradeskCustomerAttendedApp.exe")) == 0u);
    const SecretSearch key("583920174");
    desk.servers.tell("open " + key.secret());
    desk.tray.choose("Join a Session");
    REQUIRE(desk.sees("label: Enter support key:"));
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

TEST_CASE("Who uninstalls an agent is rid of it, and of nothing else") {
    const StandIn servers;
    const Installation attended;
    const ScreenReader reader(InstalledAgent::tray);
    const MachineScreen screen;
    trustAuthority();
    attended.play("set consent accept");
    reader.start();
    TrayHand::startTray();
    const TrayHand tray(InstalledAgent::tray);
    const auto folder = [&](const std::string& company) {
        return attended.machine().folder() / "Program Files/Veyradesk Remote Support Unattended" / company;
    };
    const auto isListed = [&](const std::string& company) {
        return contains(servers.tell("devices"), "company " + company + ", Windows");
    };
    const auto install = [&](const std::string& company) {
        const auto invitation = servers.tell("invite " + company);
        const auto code = invitation.substr(invitation.find("code ") + 5, 20);
        REQUIRE(std::system((built("tools/unattended-updater.exe") + " -settings '" + servers.url() +
                             "/unattendedSettings?code=" + code + "'")
                                .c_str()) == 0);
        REQUIRE(Installation::waitFor([&] { return isListed(company); }));
    };
    const auto isGone = [&](const std::string& company) {
        const auto isOver = [&] {
            return !std::filesystem::exists(folder(company)) &&
                   !contains(attended.play("processes"), folder(company).string()) &&
                   !contains(attended.play("registry HKLM"), company);
        };
        const bool isSo = Installation::waitFor(isOver);
        UNSCOPED_INFO(attended.play("processes") + attended.play("registry HKLM"));
        return isSo;
    };
    const auto hasCredentialProvider = [&] {
        return contains(attended.play("registry HKLM/SOFTWARE/Microsoft/Windows"), "SolvaneCredProv");
    };
    // A customer is being helped meanwhile.
    REQUIRE(attended.waitForExit(attended.start("VeyradeskService.exe")) == 0u);
    const auto session = attended.waitForProcess("VeyradeskService.exe");
    install("7001");

    attended.play("set consent decline");
    tray.choose("Uninstall");
    REQUIRE(reader.reads("Are you sure you want to uninstall Veyradesk Remote Support?"));
    pressKeys("Return");
    const auto isLogged = [&](const std::string& text) {
        return Installation::waitFor([&] {
            std::ifstream log(folder("7001") / "appdata/VeyradeskUnattendedUi.log");
            return contains({std::istreambuf_iterator<char>(log), {}}, text);
        });
    };
    CHECK(isLogged("Cannot execute uninstaller, errorcode:, 1223"));
    CHECK(isListed("7001"));

    // While the system asks, the icon goes on, and nobody is asked twice.
    attended.play("set consent ask");
    for (int i = 0; i < 2; ++i) {
        tray.choose("Uninstall");
        REQUIRE(reader.reads("Are you sure you want to uninstall"));
        pressKeys("Return");
    }
    CHECK(tray.isOffered("Status: Online (grey)"));
    REQUIRE(Installation::waitFor([&] { return !contains(attended.play("consent"), "nothing"); }));
    attended.play("consent accept");
    CHECK(isGone("7001"));
    CHECK(contains(attended.play("consent"), "nothing"));
    CHECK(servers.tell("devices").empty());
    CHECK_FALSE(hasCredentialProvider());
    CHECK(attended.running("VeyradeskService.exe") == std::vector{session});
}
