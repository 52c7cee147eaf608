/*
 * Runs the installed programs as real processes and checks who starts, watches and ends whom, as a
 * service and without one, for one user or several. A test lays out an installation, changes the
 * machine through play (sign-out, restart, a remote desktop) and then waits for processes, log
 * lines or entries in the list of services. Process ids carry much of the proof: a test notes one,
 * ends or restarts something, and waits for a different one. Calls that need an administrator's
 * rights are made under an ActAs, kept to as small a scope as possible.
 */
#include <algorithm>
#include <chrono>
#include <csignal>
#include <fstream>
#include <thread>

#include <catch2/catch.hpp>

#include "platform/state/Accounts.h"
#include "platform/state/Sessions.h"
#include "support/ActAs.h"
#include "support/Built.h"
#include "support/Contents.h"
#include "support/InstalledAgent.h"
#include "system/AgentPrograms.h"
#include "system/ApplicationLauncher.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"
#include "system/Services.h"
#include "system/Sessions.h"

using common::serviceutils::CustomControl;
using namespace std::chrono_literals;

namespace {

constexpr auto processChecker = "VeyradeskProcessChecker.exe";
constexpr auto mainProcess = "VeyradeskService.exe";
constexpr auto userInterface = "VeyradeskUi.exe";
constexpr auto serviceName = L"VDKRemoteSupport_attended";

// What a customer has: the programs, and the parameters of their session.
struct Customer : Installation {
    Customer() : Installation("My Client") {}

    // Waits for the process that was started, not for the programs it leaves behind;
    // waitForFamily() is for those. If there is no exit code, the -1 becomes 4294967295 as an
    // unsigned number, which no test takes for 0 or 4.
    unsigned launch(const Arguments& arguments = {}) const {
        return waitForExit(start(mainProcess, arguments)).value_or(-1);
    }

    // The main process is played then: see ScriptedProcess.cpp.
    void script(const std::string& orders) const {
        // Replaces the main program in this folder, so it has to come before anything starts it.
        // An empty text still gives a script, one without orders: the process then just runs until
        // it is asked to quit.
        install(built("tests/ScriptedProcess"), mainProcess);
        std::ofstream((folder() / mainProcess).replace_extension("script")) << orders;
    }
    // Goes straight to the process checker, because after script() the main process is a played
    // one that registers nothing. The caller's arguments come first, the fixed ones after them.
    std::optional<unsigned> registerService(Arguments arguments = {}) const {
        arguments.insert(arguments.end(),
                         {"-regsvc", "-ApplicationType", "1", "-WorkFolder", folder().string()});
        return waitForExit(start(processChecker, arguments));
    }

    // In "../Second".
    void addSession() const {
        const auto second = folder().parent_path() / "Second";
        // Copies the programs as they are at this moment, so a later script() changes the first
        // folder and not this one. The new params.json then replaces the copied one and makes it a
        // session of its own, 4712.
        std::filesystem::copy(folder(), second);
        std::ofstream(second / "params.json")
            << R"({"SessionId":"4712","BaseUrl":"https://127.0.0.1:9","WebsocketUrl":"https://127.0.0.1:9",)"
               R"("CompanyId":"42"})";
    }

    void waitForFamily() const {
        for (const auto* program : {processChecker, mainProcess, userInterface}) waitForProcess(program);
    }

    bool waitForNobody() const {
        // All three have to be absent in the same look. Waiting for one after the other could miss
        // a program that has come back meanwhile.
        return waitFor([this] {
            return running(processChecker).empty() && running(mainProcess).empty() &&
                   running(userInterface).empty();
        });
    }

    static bool control(CustomControl code) {
        const ActAs administrator(platform::systemIdentity());
        return common::serviceutils::ServiceMessageSender(serviceName, code);
    }

    static void stopService() {
        const ActAs administrator(platform::systemIdentity());
        const auto service = common::serviceutils::FindService(serviceName);
        SERVICE_STATUS status{};
        // This only hands over the request and does not wait for the service to stop, so the tests
        // call waitForNobody() afterwards.
        REQUIRE(ControlService(service.get(), SERVICE_CONTROL_STOP, &status));
    }
};

// By the calls that every program has, and with no more rights than it takes.
bool obeysUsers(const wchar_t* service) {
    using common::serviceutils::ServiceHandle;
    // The one who sits at the console, and an account that is made for this check.
    const platform::Identity people[] = {
        {platform::consoleSession()->user->sid, 1, false},
        {platform::putAccount(L"Mallory", false).sid, 2, false},
    };
    return std::any_of(std::begin(people), std::end(people), [&](const auto& who) {
        const ActAs somebody(who);
        const ServiceHandle manager(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_CONNECT));
        // The service must be open to a harmless question. Otherwise a refusal below could simply
        // mean that the service was not found.
        CHECK(ServiceHandle(OpenServiceW(manager.get(), service, SERVICE_QUERY_STATUS)));
        const auto open = [&](DWORD access) {
            // The rights are checked when the service is opened, so nothing is sent to it and it
            // runs on undisturbed. The handle closes at once.
            return ServiceHandle(OpenServiceW(manager.get(), service, access)) != nullptr;
        };
        // With WRITE_DAC somebody could grant themselves the other two rights, so it counts as
        // obeying as well.
        return open(SERVICE_USER_DEFINED_CONTROL) || open(SERVICE_STOP) || open(WRITE_DAC);
    });
}

// By somebody who works from another computer. Returns their session.
DWORD registerRemotely(const Installation& client, const char* program) {
    client.play("user Bertha administrator");
    client.play("connect Bertha");
    // The session just connected is the last in the list, so this has to be read right after the
    // connect.
    const auto remoteSession = platform::sessions().back().id;
    const ActAs administrator(platform::systemIdentity());
    const auto path = client.folder() / program;
    common::wts::StartedProcess started;
    REQUIRE(common::wts::RunProcessWithSimilarUser(remoteSession, L"explorer.exe", path,
                                                   helper::makeCommandLine(path, {L"-regsvc"}), started));
    // The starter has to be done before the session's number is returned, since some tests sign
    // that session out at once.
    REQUIRE(client.waitForExit(started.processId) == 0u);
    return remoteSession;
}

// Of one that has just ended, none.
DWORD sessionOf(DWORD process) {
    DWORD session = common::wts::noSession;
    ProcessIdToSessionId(process, &session);
    return session;
}

} // namespace

TEST_CASE("One start registers the client, and its service brings and ends the rest") {
    const Customer client;
    // All that is known of the session comes with the command line.
    std::filesystem::remove(client.folder() / "params.json");
    constexpr auto nobody = "https://127.0.0.1:9";
    REQUIRE(client.launch({"-regsvc", "-BaseUrl", nobody, "-SessionId", "4711", "-WebsocketUrl", nobody,
                           "-MonitoringToken", "token"}) == 0);
    client.waitForFamily();
    const auto main = client.waitForProcess(mainProcess);
    CHECK(client.waitForLog(mainProcess, "Crash Handler started successfully!", "srv"));

    // A second start finds it running and changes nothing.
    constexpr unsigned processIsAlreadyRunning = 4;
    CHECK(client.launch() == processIsAlreadyRunning);
    // Still the same process, and only one: the second start has neither replaced nor doubled it.
    CHECK(client.running(mainProcess) == std::vector{main});

    // The process checker has to notice this and start another, which is known by its different
    // id.
    kill(static_cast<pid_t>(main), SIGKILL);
    client.waitForProcess(mainProcess, main);

    CHECK_FALSE(obeysUsers(serviceName));
    // Run with a user's rights, this must have no effect. Waiting for its end keeps the look at
    // the journal from coming too early.
    client.waitForExit(client.start("VeyradeskTools32.exe", {"-CtrlAltDel"}));
    CHECK_FALSE(contains(client.play("journal"), "Ctrl+Alt+Del"));
    // The same request as an administrator's control to the service does work.
    CHECK(Customer::control(CustomControl::SendCtrlAltDel));
    CHECK(Installation::waitFor([&] { return contains(client.play("journal"), "Ctrl+Alt+Del"); }));
    // SoftwareSAS is the Windows policy that lets programs raise Ctrl+Alt+Del. It may be set for
    // the moment it is needed, and has to be gone afterwards.
    CHECK(Installation::waitFor(
        [&] { return !contains(client.play("registry HKLM/SOFTWARE/Microsoft/Windows"), "SoftwareSAS"); }));

    {
        // An administrator's console may send any control that it offers, and the client goes on.
        const ActAs administrator(platform::systemIdentity());
        const auto service = common::serviceutils::FindService(serviceName);
        SERVICE_STATUS status{};
        const auto watchdog = client.waitForProcess(processChecker);
        const auto watched = client.waitForProcess(mainProcess);
        // Pausing is one of the controls that Windows defines, while 128 to 255 are left to each
        // service; 255 is the last of them.
        for (const DWORD control : {SERVICE_CONTROL_PAUSE, DWORD{131}, DWORD{255}})
            CHECK(ControlService(service.get(), control, &status));
        // The last of the three has been dealt with when this line appears, so the kill below
        // meets a service that has had them all.
        CHECK(client.waitForLog(processChecker, "service control request: 255 - CUSTOM", "srv"));
        kill(static_cast<pid_t>(watched), SIGKILL);
        client.waitForProcess(mainProcess, watched);
        // The main process was replaced by the same process checker, so none of the controls has
        // ended or restarted it.
        CHECK(client.running(processChecker) == std::vector{watchdog});
    }
    Customer::stopService();
    CHECK(client.waitForNobody());
    CHECK(contains(client.play("services"), "stopped"));

    // Only an administrator can remove it.
    const Installation::Arguments removal{"-delsvc", "-ApplicationType", "1"};
    // The start without rights also ends with 0, so the exit code proves nothing here. That the
    // service is still in the list does.
    CHECK(client.waitForExit(client.start(processChecker, removal)) == 0u);
    CHECK(contains(client.play("services"), "stopped"));
    // Answers the question that the elevated start below brings up.
    client.play("set consent accept");
    common::ScopedHandle elevated;
    REQUIRE(common::util::startElevated(client.folder() / processChecker, L"-delsvc -ApplicationType 1",
                                        elevated));
    CHECK(common::util::waitForProcessExitCodeWithTimeout(elevated.get(), 60'000) == 0);
    CHECK_FALSE(contains(client.play("services"), "VDKRemoteSupport"));
}

TEST_CASE("A service stops although its main process hangs") {
    const Customer client;
    REQUIRE(client.launch({"-regsvc"}) == 0);
    client.waitForFamily();
    // A stopped process cannot act on the request to quit, nor end by itself.
    kill(static_cast<pid_t>(client.waitForProcess(mainProcess)), SIGSTOP);
    Customer::stopService();
    CHECK(client.waitForNobody());
    // Shows that the service waited and then used force, and that the process had not gone of its
    // own accord.
    CHECK(
        client.waitForLog(processChecker, "Application is still running in stopping state, kill it.", "srv"));
}

TEST_CASE("A service stops although its main process was about to come back") {
    const Customer client;
    // When asked to quit, the played process sends a request of its own that is not final, and
    // then ends. The service must still take its own stop as the last word.
    client.script(R"(answer {"message":{"finalQuit":false,"$":"QuitRequest"}})");
    REQUIRE(client.registerService() == 0u);
    // The stop may come only after the script has been read, or the process would quit without
    // this answer.
    REQUIRE(client.waitForLog(mainProcess, "Order: answer"));
    Customer::stopService();
    CHECK(client.waitForNobody());
}

TEST_CASE("A service that was to take over a session goes when that has ended meanwhile") {
    const Customer client;
    // Before script(), so that the second folder keeps the real main process.
    client.addSession();
    client.script("");
    // Stands for the process that has the session until now. The service is given its id and takes
    // over when it ends.
    const auto former = client.start(mainProcess);
    REQUIRE(client.registerService({"-starterpid", std::to_string(former)}) == 0u);
    // The service must already be waiting for the former process when the session is marked as
    // ended.
    REQUIRE(Installation::waitFor([&] { return contains(client.play("services"), "running"); }));
    // Written before the former process goes, so that the service finds it when its turn comes.
    client.writeOwn(R"("SessionEnded":"1")");
    kill(static_cast<pid_t>(former), SIGTERM);
    CHECK(client.waitForNobody());
    CHECK(contains(client.play("services"), "VDKRemoteSupport_attended  stopped  deleted"));

    // The next one gets it at once. The way there leads through the former one's folder.
    std::filesystem::create_directory(client.folder());
    const Installation::Arguments registration{"-regsvc", "-ApplicationType", "1"};
    REQUIRE(client.waitForExit(client.start("../Second/VeyradeskProcessChecker.exe", registration)) == 0u);
    CHECK(contains(client.play("services"), "Second"));
}

TEST_CASE("Without consent the client runs in user mode") {
    const Customer client;
    client.play("set consent decline");
    // Refusing is no failure for the starter: it ends with 0 and runs the client without a
    // service.
    REQUIRE(client.launch({"-regsvc"}) == 0);
    client.waitForFamily();
    CHECK_FALSE(contains(client.play("services"), "VDKRemoteSupport"));
}

TEST_CASE("A second session on the same computer has a service of its own, and leaves the first one its") {
    const Customer client;
    client.addSession();
    REQUIRE(client.launch({"-regsvc"}) == 0);
    client.waitForFamily();
    // After a crash Windows takes some seconds to bring it back.
    const bool crashes = GENERATE(false, true);
    if (crashes) kill(static_cast<pid_t>(client.waitForProcess(processChecker)), SIGKILL);
    REQUIRE(client.waitForExit(client.start("../Second/VeyradeskService.exe", {"-regsvc"})) == 0u);
    // Two of each, so after a crash this also waits until the first session's programs are back.
    for (const auto* program : {userInterface, processChecker})
        CHECK(Customer::waitFor([&] { return client.running(program).size() == 2; }));
    const auto services = client.play("services");
    CHECK(contains(services, "My Client"));
    CHECK(contains(services, "Second"));
}

TEST_CASE("After a restart of the machine everything comes back by itself") {
    const Customer client;
    const bool asService = GENERATE(true, false);
    REQUIRE(client.launch(asService ? Installation::Arguments{"-regsvc"} : Installation::Arguments{}) == 0);
    client.waitForFamily();
    // Noted before the restart, so that the wait below cannot be satisfied by the old process.
    const auto checker = client.waitForProcess(processChecker);
    client.play("restart");
    client.waitForProcess(processChecker, checker);
    client.waitForFamily();
}

TEST_CASE("Who starts the client from a remote desktop has it there, and nobody has it at the console") {
    const Customer client;
    // The number of the remote session, with which the places of the programs are compared.
    const auto remoteSession = registerRemotely(client, mainProcess);
    const auto isIn = [&](DWORD wanted) {
        for (const auto* program : {mainProcess, userInterface})
            CHECK(sessionOf(client.waitForProcess(program)) == wanted);
    };
    isIn(remoteSession);

    client.play("sign-out " + std::to_string(remoteSession));
    // With the choice further down this makes four runs: with and without a crash, and with Bertha
    // back or the console signed out.
    const bool crashes = GENERATE(false, true);
    if (crashes) kill(static_cast<pid_t>(client.waitForProcess(processChecker)), SIGKILL);
    // Long enough for several attempts: a try every second would leave about eight lines in the
    // log, where one at most is allowed.
    std::this_thread::sleep_for(8s);
    CHECK(client.running(mainProcess).empty());
    CHECK(client.running(userInterface).empty());
    // Nor does it try every second.
    const auto log = client.log(processChecker, "srv");
    CHECK(count(log, "Application suddenly stopped.") <= 1);
    const bool comesBack = GENERATE(true, false);
    client.play(comesBack ? "connect Bertha" : "sign-out");
    // Connecting again opens a new session with the next number, so the programs must be there and
    // not in the old one.
    if (comesBack) return isIn(remoteSession + 1);
    // Nobody's screen, as after a restart.
    CHECK(sessionOf(client.waitForProcess(mainProcess)) == WTSGetActiveConsoleSessionId());
}

TEST_CASE(
    "A client begun in a remote desktop comes to the console with its user, but to nobody else's screen") {
    const Customer client;
    // Nobody is at the console when Bertha registers the client, and she leaves again at once. So
    // the client begins with no user at all.
    client.play("sign-out");
    client.play("sign-out " + std::to_string(registerRemotely(client, mainProcess)));
    const auto isAt = [&](DWORD session) {
        // While the programs move, the old ones and the new ones may both be there. It counts only
        // when exactly one of each is left, in the right session.
        return Customer::waitFor([&] {
            const auto main = client.running(mainProcess);
            const auto windows = client.running(userInterface);
            return main.size() == 1 && sessionOf(main.front()) == session && windows.size() == 1 &&
                   sessionOf(windows.front()) == session;
        });
    };
    const auto staysAway = [&] {
        const auto isAtConsole = [&](const char* program) {
            const auto processes = client.running(program);
            return std::any_of(processes.begin(), processes.end(),
                               [](auto id) { return sessionOf(id) == WTSGetActiveConsoleSessionId(); });
        };
        // Fifty looks, 100 ms apart, cover five seconds, and a window that shows up in any one of
        // them is remembered.
        bool hasWindows = false;
        for (int look = 0; look < 50; ++look) {
            std::this_thread::sleep_for(100ms);
            hasWindows |= isAtConsole(userInterface);
        }
        CHECK_FALSE(hasWindows);
        // Looked at only after those five seconds, because the main process may still be at the
        // console when somebody signs in and needs time to leave.
        CHECK_FALSE(isAtConsole(mainProcess));
    };
    // Nobody's screen, as after a restart.
    CHECK(Customer::waitFor(
        [&] { return sessionOf(client.waitForProcess(mainProcess)) == WTSGetActiveConsoleSessionId(); }, 5s));
    // The console's own user and not Bertha, so the client has to go away from this screen.
    client.play("sign-in");
    staysAway();
    client.play("connect Bertha");
    const auto remoteSession = platform::sessions().back().id;
    CHECK(isAt(remoteSession));

    client.play("sign-out " + std::to_string(remoteSession));
    client.play("switch-user Bertha");
    // Read after the switch, because each user at the console has a session of their own and this
    // is Bertha's.
    const auto console = WTSGetActiveConsoleSessionId();
    CHECK(isAt(console));
    client.play("switch-user");
    staysAway();
    // She is still signed in, so nothing is to be had at the logon screen.
    client.play("sign-out");
    staysAway();
    client.play("switch-user Bertha");
    // Compared with the number from her first visit: she comes back to the session she had left
    // open, and the programs with her.
    CHECK(isAt(console));
}

TEST_CASE("An agent is there for the computer, also when somebody has installed it from a remote desktop") {
    const InstalledAgent client;
    const auto remoteSession = registerRemotely(client, InstalledAgent::program);
    const auto isAtConsole = [&](DWORD former) {
        const auto agent = client.waitForProcess(InstalledAgent::program, former);
        CHECK(sessionOf(agent) == WTSGetActiveConsoleSessionId());
        return agent;
    };
    // No process has the id 0, so any running agent will do here. After the restart its own id is
    // passed, and a new process is required.
    const auto agent = isAtConsole(0);
    client.play("sign-out " + std::to_string(remoteSession));
    // Time in which an agent tied to the remote session would end or be started anew. The same id
    // afterwards shows that it was not touched.
    std::this_thread::sleep_for(3s);
    CHECK(client.running(InstalledAgent::program) == std::vector{agent});
    client.play("restart");
    isAtConsole(agent);
}

TEST_CASE("However often the user signs out and in, the programs end in order and come back") {
    const Customer client;
    REQUIRE(client.launch({"-regsvc"}) == 0);
    client.waitForFamily();
    // The process checker looks once a second, and has just done so.
    for (const auto age : {0ms, 700ms, 775ms, 850ms, 925ms}) {
        std::this_thread::sleep_for(age);
        const auto start = std::chrono::steady_clock::now();
        client.play("sign-out");
        // After 5 s, who is left is ended by force.
        CHECK(std::chrono::steady_clock::now() - start < 5s);
        client.play("sign-in");
        client.waitForFamily();
    }
}

TEST_CASE("Repairing an agent that has been stopped leaves its service to an administrator's console") {
    constexpr auto name = L"VDKRemoteSupport_1234567";
    const InstalledAgent client;
    // Repairing is the same call as the first installation, so it serves for both.
    const auto repair = [&] {
        return client.waitForExit(client.start(InstalledAgent::program, {"-regsvc"}));
    };
    REQUIRE(repair() == 0u);
    client.waitForProcess(InstalledAgent::tray);
    const ActAs administrator(platform::systemIdentity());
    // One that is deleted goes when nobody has it open any more, with whatever has been made of it.
    const auto inConsole = common::serviceutils::FindService(name);
    REQUIRE(common::serviceutils::StopService(name, client.folder()));
    CHECK(repair() == 0u);
    SERVICE_STATUS status{};
    // The handle was opened before the repair. Had the repair deleted the service and made a new
    // one, it would still belong to the deleted one, which stays stopped. The inner parentheses
    // are there because Catch cannot take an expression with && apart.
    CHECK((QueryServiceStatus(inConsole.get(), &status) && status.dwCurrentState != SERVICE_STOPPED));
}

TEST_CASE("An agent's service bears the name of its company, and goes with the agent") {
    constexpr auto agent = InstalledAgent::program;
    constexpr auto agentUi = InstalledAgent::tray;
    const InstalledAgent client;
    REQUIRE(client.waitForExit(client.start(agent, {"-regsvc"})) == 0u);
    client.waitForProcess(agentUi);
    CHECK(contains(client.play("services"), "VDKRemoteSupport_1234567  running"));
    CHECK_FALSE(obeysUsers(L"VDKRemoteSupport_1234567"));
    {
        const ActAs administrator(platform::systemIdentity());
        // The agent gets the order through its service and removes itself, so the test can only
        // wait for the result.
        REQUIRE(common::serviceutils::ServiceMessageSender(L"VDKRemoteSupport_1234567",
                                                           CustomControl::UninstallYourself));
    }
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(client.folder()); }));
    // Not waited for: once the folder is gone, the programs that ran from it must have ended too.
    CHECK(client.running(agent).empty());
    CHECK(client.running(agentUi).empty());
    // A deleted service can stay in the list, marked as such, until the machine restarts. Only
    // then does the last check find nothing.
    CHECK(Installation::waitFor([&] { return contains(client.play("services"), "stopped  deleted"); }));
    client.play("restart");
    CHECK_FALSE(contains(client.play("services"), "VDKRemoteSupport"));
}
