// What the technician has done with the customer's computer during a session.

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include <catch2/catch.hpp>

#include "consent/CustomersWord.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/SecretSearch.h"
#include "support/SupportSession.h"

namespace {

std::string settingsOf(const SupportSession& session) {
    const auto url = session.backend.url();
    return url.substr(url.rfind(':')) + "/unattendedSettings?code=";
}

struct HelpedComputer : SupportSession {
    HelpedComputer() : SupportSession({"-regsvc"}) {
        REQUIRE(isListedAs("arrived"));
        technician("pick-up 1 Anna");
        REQUIRE(isListedAs("picked up"));
        // Before, the technician may change nothing.
        REQUIRE(client.waitForLog("VeyradeskService.exe", "onConnected to AttendedUi", "srv"));
    }

    void command(const std::string& name, const std::string& values = "{}") const {
        technician("command 1 " + name + ' ' + values);
    }
    // Returns while the agent's installer runs.
    void beginInstallation(const std::string& delay = "0") const {
        technician("install-agent 1");
        REQUIRE(customer::sees("question UnattendedAccess"));
        technician("late " + delay);
        customer::play("allow");
        REQUIRE(client.waitForLog("VeyradeskService.exe", "Installer started successfully", "srv"));
    }
    void kill(const char* program) const {
        ::kill(static_cast<pid_t>(client.waitForProcess(program)), SIGKILL);
    }
};

} // namespace

TEST_CASE("Unattended access is installed when the customer agrees, if our signer has signed the installer") {
    const HelpedComputer session;
    const auto package = session.backend.url() + "/downloadUnattended";
    int questions = 0;
    const auto answerNext = [&](const std::string& answer) {
        ++questions;
        REQUIRE(Installation::waitFor(
            [&] { return count(customer::play("look"), "question UnattendedAccess") == questions; }));
        if (questions == 1) {
            // Who has been asked may go before the answer.
            const auto ui = session.client.waitForProcess("VeyradeskUi.exe");
            kill(static_cast<pid_t>(ui), SIGKILL);
            session.client.waitForProcess("VeyradeskUi.exe", ui);
            REQUIRE(customer::sees("question UnattendedAccess"));
        }
        // Meanwhile the technician's mouse and keys rest.
        CHECK(session.says(R"("state_type": "RemoteControlPaused")"));
        customer::play(answer);
        CHECK(session.says(R"("state_type": "RemoteControlRunning")"));
    };
    const auto ask = [&](const std::string& url, const std::string& answer) {
        session.command("UnattendedInstallRequest",
                        R"({"download_url":")" + url + R"(","additional_cmd_args":"-settings none"})");
        answerNext(answer);
    };
    const auto isLogged = [&](const std::string& text) {
        return session.client.waitForLog("VeyradeskService.exe", text, "srv");
    };
    ask(package, "decline");
    CHECK(session.says(R"("status": "Failed")"));
    ask("https://elsewhere.invalid/setup.exe", "allow");
    CHECK(isLogged("Failed to download unattended installer"));
    ask(package + "?altered=1", "allow");
    CHECK(isLogged("it has another signer than this program"));
    CHECK(session.client.running("VeyradeskUnattended.exe").empty());

    const SecretSearch settings(settingsOf(session), std::chrono::milliseconds(1));
    session.technician("install-agent 1");
    answerNext("allow");
    CHECK(session.says(R"("status": "Installed")"));
    CHECK(contains(session.client.play("services"), "VDKRemoteSupport_1001"));
    // The installer has what the servers have sent for it.
    CHECK_FALSE(settings.commandLine().empty());
    CHECK(Installation::waitFor([&] { return contains(session.backend.tell("devices"), "Windows 10"); }));
    // The session goes on beside it.
    CHECK(session.isListedAs("picked up"));
}

TEST_CASE("Nobody is asked for unattended access whose yes would not count") {
    const HelpedComputer session;
    const auto& client = session.client;
    client.play("user Bertha standard");
    client.play("user Carla administrator");
    const auto asksAfterSwitchTo = [&](const std::string& user) {
        const auto ui = client.waitForProcess("VeyradeskUi.exe");
        client.play("switch-user " + user);
        client.waitForProcess("VeyradeskUi.exe", ui);
        customer::play("say " + user + " is here.");
        REQUIRE(session.copies(user + " is here.").first == 1);
        session.technician("install-agent 1");
    };
    asksAfterSwitchTo("Bertha");
    CHECK(session.says(R"("status": "Failed")"));
    CHECK_FALSE(contains(customer::play("look"), "question UnattendedAccess"));
    asksAfterSwitchTo("Carla");
    CHECK(customer::sees("question UnattendedAccess"));
}

TEST_CASE("Who pauses while unattended access is still on its way does not get it") {
    const HelpedComputer session;
    session.technician("install-agent 1");
    REQUIRE(customer::sees("question UnattendedAccess"));
    session.technician("late 3000");
    customer::play("allow");
    REQUIRE(session.says(R"("status": "Started")"));
    // Who has said yes to it is not asked once more.
    session.technician("install-agent 1");
    customer::play("pause");
    REQUIRE(customer::sees("ScreenSharingPaused Anna"));
    CHECK(session.says(R"("status": "Failed")"));
    CHECK(count(customer::play("look"), "question UnattendedAccess") == 1);
    CHECK(session.client.running("VeyradeskUnattended.exe").empty());
}

TEST_CASE("Unattended access that is being installed comes, also when the session or its process ends") {
    const HelpedComputer session;
    session.beginInstallation("5000");
    const bool isCrash = GENERATE(false, true);
    isCrash ? session.kill("VeyradeskService.exe") : session.technician("end 1");
    CHECK(Installation::waitFor([&] { return session.client.running("unattended-updater.exe").empty(); }));
    CHECK(contains(session.client.play("services"), "VDKRemoteSupport_1001"));
    if (isCrash) CHECK(session.says(R"("status": "Installed")"));
}

TEST_CASE("A crash that prevents unattended access is not taken for its installation") {
    const HelpedComputer session;
    session.beginInstallation("5000");
    session.kill("VeyradeskService.exe");
    session.kill("unattended-updater.exe");
    CHECK(session.says(R"("status": "Failed")"));
    CHECK_FALSE(contains(session.backend.tell("statuses 1"), R"("status": "Installed")"));
}

TEST_CASE("Who ends a session while unattended access is being installed leaves no installer behind") {
    const HelpedComputer session;
    session.beginInstallation();
    customer::play("close");
    CHECK(session.isRemoved());
    CHECK(Installation::waitFor([&] { return session.client.running("unattended-updater.exe").empty(); }));
}

TEST_CASE("Unattended access that waits for an administrator's consent outlives the session") {
    const SupportSession session;
    session.client.play("set consent ask");
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    session.technician("install-agent 1");
    REQUIRE(customer::sees("question UnattendedAccess"));
    customer::play("allow");
    REQUIRE(Installation::waitFor([&] { return contains(session.client.play("consent"), "May "); }));
    CHECK_FALSE(contains(session.backend.tell("statuses 1"), R"("status": "Installed")"));
    session.technician("end 1");
    CHECK(session.hasEnded());
    // The client removes itself after some seconds, whether or not anybody ever consents.
    const auto program = session.client.folder() / "VeyradeskService.exe";
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(program); }));
    session.client.play("consent accept");
    CHECK(Installation::waitFor([&] { return contains(session.backend.tell("devices"), "Windows 10"); }));
    CHECK(session.isRemoved());
}

TEST_CASE("The wallpaper goes and comes back, at the latest with the end of the session") {
    const HelpedComputer session;
    const auto picture = session.client.machine().folder() / "picture.png";
    std::ofstream{picture};
    session.client.play("set wallpaper " + picture.string());
    const auto shows = [&](const std::string& path) {
        return Installation::waitFor([&] { return session.client.play("get wallpaper") == path + '\n'; });
    };
    session.command("ToggleWallpaper", R"({"show_wallpaper":true})");
    CHECK(session.says(R"("succeeded": false)"));
    session.command("ToggleWallpaper", R"({"show_wallpaper":false})");
    CHECK(shows(""));
    session.command("ToggleWallpaper", R"({"show_wallpaper":false})");
    session.command("ToggleWallpaper", R"({"show_wallpaper":true})");
    CHECK(shows(picture));
    session.command("ToggleWallpaper", R"({"show_wallpaper":false})");
    CHECK(shows(""));
    // What the customer chooses meanwhile stays.
    const auto other = session.client.machine().folder() / "other.png";
    std::ofstream{other};
    session.client.play("set wallpaper " + other.string());
    session.command("ToggleWallpaper", R"({"show_wallpaper":true})");
    session.command("ToggleWallpaper", R"({"show_wallpaper":false})");
    CHECK(shows(""));
    // Who has taken it off may be killed.
    const auto service = session.client.waitForProcess("VeyradeskService.exe");
    kill(static_cast<pid_t>(service), SIGKILL);
    CHECK(shows(other));
    customer::play("say My picture is back.");
    REQUIRE(session.copies("My picture is back.") == std::pair(1, 1));
    session.command("ToggleWallpaper", R"({"show_wallpaper":false})");
    CHECK(shows(""));

    // And who is there to count the crashes?
    // The played windows have nothing to report them with.
    session.client.install(built("bin/VeyradeskUi.exe"), "VeyradeskUi.exe");
    for (const int signal : {SIGKILL, SIGSEGV}) {
        const auto ui = session.client.waitForProcess("VeyradeskUi.exe");
        if (signal == SIGSEGV)
            REQUIRE(session.client.waitForLog("VeyradeskUi.exe", "Crash Handler started successfully!"));
        kill(static_cast<pid_t>(ui), signal);
        session.client.waitForProcess("VeyradeskUi.exe", ui);
    }
    session.technician("end 1");
    CHECK(shows(other));
    CHECK(session.hasEnded());
    std::string events;
    for (const auto& event : session.backend.events()) events += event;
    CHECK(contains(events, "health-session-quit-crash-count"));
    CHECK(contains(events, R"("UiApplicationCrashCount":1)"));
}
