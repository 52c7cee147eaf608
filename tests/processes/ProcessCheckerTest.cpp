#include <csignal>
#include <cstdlib>
#include <fstream>

#include <catch2/catch.hpp>

#include "platform/desktop/MachineMessages.h"
#include "support/Built.h"
#include "support/Installation.h"
#include "windows.h"

namespace {

constexpr auto processChecker = "VeyradeskProcessChecker.exe";
constexpr auto mainProcess = "VeyradeskService.exe";
constexpr auto userInterface = "VeyradeskUi.exe";
const Installation::Arguments attended{"-ApplicationType", "1"};

// Puts a process in the place of a real one that does what the script says; see ScriptedProcess.cpp.
void replace(const Installation& client, const char* program, const std::string& script) {
    std::filesystem::copy_file(built("tests/ScriptedProcess"), client.folder() / program,
                               std::filesystem::copy_options::overwrite_existing);
    std::ofstream((client.folder() / program).replace_extension("script")) << script;
}

// The process that has logged a text: "[ time ][ id ]..."
unsigned writerOf(const std::string& log, const std::string& text) {
    const auto line = log.rfind('\n', log.find(text)) + 1;
    return static_cast<unsigned>(std::atoi(log.c_str() + log.find("][", line) + 2));
}

std::string runOnceEntries(const Installation& client) {
    return client.play("registry 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce'");
}

} // namespace

TEST_CASE("What dies comes back, and one process checker is enough") {
    const Installation client("My Client");
    replace(client, mainProcess, "");
    const auto checker = client.start(processChecker, attended);
    const auto main = client.waitForProcess(mainProcess);
    const auto ui = client.waitForProcess(userInterface);
    CHECK(client.waitForExit(client.start(processChecker, attended)) == ERROR_ALREADY_EXISTS);

    kill(static_cast<pid_t>(main), SIGKILL);
    client.waitForProcess(mainProcess, main);
    CHECK(client.waitForProcess(userInterface) == ui);
    kill(static_cast<pid_t>(ui), SIGKILL);
    const auto secondUi = client.waitForProcess(userInterface, ui);
    // Within the time for which its next start is held back.
    kill(static_cast<pid_t>(secondUi), SIGKILL);
    client.waitForProcess(userInterface, secondUi);
    CHECK(client.running(processChecker) == std::vector{checker});
}

TEST_CASE("Windows that can't be started at first come as soon as they can") {
    const Installation client;
    replace(client, mainProcess, "");
    const auto windows = client.folder() / userInterface, held = client.folder() / "held.exe";
    std::filesystem::rename(windows, held);
    client.start(processChecker, attended);
    REQUIRE(client.waitForLog(processChecker, "AttendedUi can't be started"));
    std::filesystem::rename(held, windows);
    client.waitForProcess(userInterface);
}

TEST_CASE("Who was told to close, and then not to, is kept alive as before") {
    const Installation client;
    replace(client, mainProcess, "");
    const auto checker = client.start(processChecker, attended);
    client.waitForProcess(mainProcess);
    const auto ui = client.waitForProcess(userInterface);
    REQUIRE(platform::postToProcess(checker, WM_QUERYENDSESSION, 0, ENDSESSION_CLOSEAPP));
    REQUIRE(platform::postToProcess(checker, WM_ENDSESSION, FALSE, ENDSESSION_CLOSEAPP));
    REQUIRE(client.waitForLog(processChecker, "Session changed to: ShutdownCancelled"));
    kill(static_cast<pid_t>(ui), SIGKILL);
    client.waitForProcess(userInterface, ui);
}

TEST_CASE("A launcher ends by itself, though it is the main process's program") {
    const Installation client;
    replace(client, mainProcess, "");
    const auto launcher = client.start(mainProcess);
    client.start(processChecker,
                 {"-ApplicationType", "1", "-LogLevel", "1", "-starterpid", std::to_string(launcher)});
    REQUIRE(client.waitForLog(processChecker, "Start waiting for starter process finished"));
    CHECK(client.running(mainProcess) == std::vector{launcher});
    kill(static_cast<pid_t>(launcher), SIGTERM);
    client.waitForProcess(mainProcess, launcher);
}

TEST_CASE("Whoever has the number of a launcher that has gone is not taken for it") {
    const Installation client;
    replace(client, mainProcess, "");
    const auto games = client.folder().parent_path() / "games";
    std::filesystem::create_directory(games);
    std::filesystem::copy_file("/bin/sleep", games / "Game.exe");
    const auto game = client.start("../games/Game.exe", {"1000"});
    client.start(processChecker, {"-ApplicationType", "1", "-starterpid", std::to_string(game)});
    client.waitForProcess(mainProcess);
    CHECK_FALSE(client.waitForExit(game, std::chrono::seconds(0)));
}

TEST_CASE("The main process decides whether it comes back") {
    const Installation client;
    struct Case {
        const char* request;
        bool comesBack;
        bool staysRegistered;
    };
    const auto [request, comesBack, staysRegistered] = GENERATE(
        Case{R"({"message":{"finalQuit":false,"uninstallNecessary":false,"$":"QuitRequest"}})", true, true},
        Case{R"({"message":{"finalQuit":true,"uninstallNecessary":false,"$":"QuitRequest"}})", false, true},
        Case{R"({"message":{"finalQuit":true,"uninstallNecessary":true,"$":"QuitRequest"}})", false, false},
        // A session that could not begin: what is uninstalled must not run again.
        Case{R"({"message":{"finalQuit":false,"uninstallNecessary":true,"$":"QuitRequest"}})", false, false});
    replace(client, mainProcess, std::string("say ") + request);
    const auto checker = client.start(processChecker, attended);
    REQUIRE(client.waitForLog(processChecker, "Stop ProcessChecker request received"));
    const auto main = client.waitForProcess(mainProcess);
    kill(static_cast<pid_t>(main), SIGTERM);
    if (comesBack) {
        client.waitForProcess(mainProcess, main);
        client.waitForProcess(userInterface);
        CHECK(client.running(processChecker) == std::vector{checker});
    } else {
        CHECK(client.waitForExit(checker) == 0u);
        CHECK(client.running(mainProcess).empty());
        // Windows that came too late to be asked have been killed, and may die a moment after it.
        CHECK(client.waitFor([&] { return client.running(userInterface).empty(); }, std::chrono::seconds(5)));
    }
    CHECK((runOnceEntries(client).find("Veyradesk_Reboot_") != std::string::npos) == staysRegistered);
}

TEST_CASE("Nobody but the main process has a say") {
    const Installation client;
    replace(client, mainProcess, "");
    replace(client, userInterface,
            R"(say {"message":{"finalQuit":true,"uninstallNecessary":true,"$":"QuitRequest"}})");
    const auto checker = client.start(processChecker, attended);
    const auto main = client.waitForProcess(mainProcess);
    CHECK(client.waitForLog(processChecker, "A message from AttendedUi is ignored"));
    CHECK(client.running(processChecker) == std::vector{checker});
    CHECK(client.running(mainProcess) == std::vector{main});
}

TEST_CASE("A main process that hangs is ended by force") {
    const Installation client;
    SECTION("while it opens a media session, and another one takes its place") {
        replace(client, mainProcess, R"(say {"message":{"$":"MediaSessionCreating"}})");
        client.start(processChecker, attended);
        const auto main = client.waitForProcess(mainProcess);
        REQUIRE(client.waitForLog(processChecker, "Media session creating started."));
        kill(static_cast<pid_t>(main), SIGSTOP);
        client.waitForProcess(mainProcess, main);
        CHECK(client.waitForLog(processChecker, "Stuck in media creating, kill application"));
    }
    SECTION("when it does not keep its word to quit for good") {
        replace(client, mainProcess, R"(say {"message":{"finalQuit":true,"$":"QuitRequest"}})");
        const auto checker = client.start(processChecker, attended);
        CHECK(client.waitForExit(checker) == 0u);
        CHECK(client.running(mainProcess).empty());
        CHECK(client.waitForLog(processChecker, "Application is still running in stopping state, kill it."));
    }
}

TEST_CASE("A main process has its time to obey, however often the customer pauses and goes on") {
    const Installation client;
    const std::string pause = R"(say {"message":{"state":5,"$":"ScreenShare"}})";
    const std::string goOn = R"(say {"message":{"state":6,"$":"ScreenShare"}})";
    std::string script = pause;
    for (int i = 0; i < 5; ++i) script += '\n' + goOn + '\n' + pause;
    // It never says that it obeys.
    replace(client, mainProcess, "");
    replace(client, userInterface, script);
    client.start(processChecker, attended);
    const auto main = client.waitForProcess(mainProcess);
    REQUIRE(client.waitForLog(userInterface, "Order: say"));
    CHECK_FALSE(client.waitForExit(main, std::chrono::seconds(1)));
    client.waitForProcess(mainProcess, main);
}

TEST_CASE("A main process that ends for good may do so while the screen gets locked") {
    const Installation client;
    replace(client, mainProcess,
            R"(say {"message":{"finalQuit":true,"uninstallNecessary":true,"$":"QuitRequest"}})");
    const auto checker = client.start(processChecker, attended);
    const auto main = client.waitForProcess(mainProcess);
    REQUIRE(client.waitForLog(processChecker, "to 'ApplicationStopping'"));
    client.play("lock");
    REQUIRE(client.waitForLog(processChecker, "Restart monitoring the processes"));
    CHECK_FALSE(client.waitForExit(main, std::chrono::seconds(1)));
    kill(static_cast<pid_t>(main), SIGTERM);
    CHECK(client.waitForExit(checker) == 0u);
}

TEST_CASE("Windows that hang are ended with the client, also when the screen gets locked meanwhile") {
    const Installation client;
    replace(client, mainProcess, "");
    replace(client, userInterface, "deaf");
    const auto checker = client.start(processChecker, attended);
    const auto first = client.waitForProcess(mainProcess);
    REQUIRE(client.waitForLog(userInterface, "Order: deaf"));
    std::ofstream((client.folder() / mainProcess).replace_extension("script"))
        << R"(say {"message":{"finalQuit":true,"$":"QuitRequest"}})";
    kill(static_cast<pid_t>(first), SIGKILL);
    const auto main = client.waitForProcess(mainProcess, first);
    REQUIRE(client.waitForLog(processChecker, "to 'ApplicationStopping'"));
    client.play("lock");
    CHECK_FALSE(client.waitForExit(main, std::chrono::seconds(3)));
    kill(static_cast<pid_t>(main), SIGTERM);
    CHECK(client.waitForExit(checker) == 0u);
    CHECK(client.waitFor([&] { return client.running(userInterface).empty(); }, std::chrono::seconds(5)));
}

TEST_CASE("A session that has ended is not watched, nor brought back by a restart") {
    const Installation client;
    client.writeOwn(R"("SessionEnded":"1")");
    CHECK(client.waitForExit(client.start(processChecker, attended)) == 0u);
    CHECK(client.log(mainProcess).empty());
    CHECK(runOnceEntries(client).find("Veyradesk_Reboot_") == std::string::npos);
}

TEST_CASE("An agent stays where it died at the end of a session") {
    const Installation client;
    constexpr auto agent = "VeyradeskUnattended.exe";
    replace(client, agent, "");
    client.writeOwn(R"("SessionEnded":"1")");
    client.start(processChecker, {"-ApplicationType", "4"});
    const auto first = client.waitForProcess(agent);
    kill(static_cast<pid_t>(first), SIGKILL);
    client.waitForProcess(agent, first);
}

TEST_CASE("An agent whose update has failed is started again, but not during a session") {
    const Installation client;
    constexpr auto agent = "VeyradeskUnattended.exe";
    // Also where it has begun, and its package has ended since.
    const auto [isInSession, status] = GENERATE(table<bool, char>({{true, '1'}, {false, '1'}, {false, '0'}}));
    replace(client, agent,
            std::string(R"(say {"message":{"status":)") + status + R"(,"$":"UpdateStatusChanged"}})");
    if (!isInSession) std::filesystem::remove(client.folder() / "params.json");
    client.start(processChecker, {"-ApplicationType", "4"});
    if (isInSession) {
        REQUIRE(client.waitForLog(processChecker, "will do event 'UpdateFailed'"));
        const auto isAskedToQuit = [&] {
            return client.log(agent).find("Asked to quit") != std::string::npos;
        };
        CHECK_FALSE(Installation::waitFor(isAskedToQuit, std::chrono::seconds(3)));
        return;
    }
    // The first one may live for a moment only, but its log has its id.
    REQUIRE(client.waitForLog(agent, "Asked to quit"));
    client.waitForProcess(agent, writerOf(client.log(agent), "Asked to quit"));
    client.waitForProcess("VeyradeskUnattendedUi.exe");
}

TEST_CASE("Where the process checker has been a service, it watches nothing without one") {
    const Installation client;
    CHECK(client.waitForExit(client.start(processChecker, {"-Service", "-ApplicationType", "1"})) == 0u);
    CHECK(client.waitForExit(client.start(processChecker, attended)) == 0u);
    CHECK(client.log(mainProcess).empty());
}
