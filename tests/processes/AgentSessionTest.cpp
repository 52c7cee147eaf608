// A technician's session with a computer that nobody sits at, through all that can happen there, and what the
// person in front of it can do at the agent's tray.

#include <algorithm>
#include <csignal>
#include <fstream>

#include <catch2/catch.hpp>

#include "consent/CustomersWord.h"
#include "platform/state/Accounts.h"
#include "support/ActAs.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/CustomerHand.h"
#include "support/ParameterFile.h"
#include "support/ReachedAgent.h"
#include "support/SecretSearch.h"
#include "support/UserProxy.h"
#include "system/Services.h"
#include "text/Text.h"

namespace {

constexpr auto secret = "Sch\u00f6ne+Gr\u00fc\u00dfe~5";

std::string onlyWord(const std::string& line) {
    return line.substr(0, line.find('\n'));
}

struct Reach : ReachedAgent {
    using ReachedAgent::ReachedAgent;

    // The person in front of it lets technicians sign in.
    void storeCredentials(const std::string& password) const {
        storeCredentials(onlyWord(client.play("get user")), password);
    }
    void storeCredentials(const std::string& user, const std::string& password) const {
        const auto typed = client.machine().folder() / "typed";
        std::ofstream(typed) << password << std::endl;
        client.play("password " + user + " < " + typed.string());
        std::filesystem::remove(typed);
        customer::play("store VM\\\\" + user + " '" + password + "'", customer::Place::Tray);
        REQUIRE(customer::sees("credentials stored", customer::Place::Tray));
    }
    // Not the password that another test looks for in the whole computer's command lines.
    void startWithSignIn(const std::string& password = "geheim") const {
        start();
        REQUIRE(customer::sees("link online", customer::Place::Tray));
        storeCredentials(password);
    }
    // What the technician writes is read by whoever sits there.
    bool reaches(const std::string& line) const {
        servers.tell("chat 1 " + line);
        return customer::sees("chat Anna: " + line);
    }
    bool isScreen(const std::string& state) const {
        return Installation::waitFor([&] { return contains(client.play("sessions"), state); });
    }
    void openScreen() const {
        servers.tell("reach 1 Anna");
        REQUIRE(shows("customers", "1 picked up by Anna"));
        REQUIRE(isScreen("active"));
    }
};

} // namespace

TEST_CASE("A session with a computer that nobody sits at outlives all that happens there") {
    const Reach reach;
    const auto& client = reach.client;
    reach.startWithSignIn(secret);
    const SecretSearch password(secret);

    client.play("set sign-in-at-start no");
    client.play("restart");
    REQUIRE(reach.shows("devices", "locked"));
    reach.servers.tell("reach 1 Anna");
    REQUIRE(reach.shows("customers", "1 picked up by Anna"));
    // The stored name and password have opened the screen.
    REQUIRE(customer::sees("system RemoteControlConnected Anna"));
    CHECK(reach.reaches("Good morning."));
    // Who knows it can enter the session too.
    const SecretSearch number(parameterIn(client.folder() / "params.json", "SessionId"),
                              std::chrono::milliseconds(100));
    REQUIRE(number.secret().size() > 10);
    client.play("set sign-in-at-start yes");

    client.play("kill Unattended");
    CHECK(reach.reaches("After a crash."));
    client.play("sign-out");
    client.play("sign-in");
    CHECK(reach.reaches("After a sign-out."));
    client.play("user ben administrator");
    // What is said before the agent has followed is still for the first one.
    const auto former = client.waitForProcess(InstalledAgent::program);
    client.play("switch-user ben");
    client.waitForProcess(InstalledAgent::program, former);
    CHECK(customer::sees("system RemoteControlConnected Anna"));
    CHECK(reach.reaches("To somebody else."));
    client.play("restart");
    CHECK(customer::sees("system RemoteControlConnected Anna"));
    CHECK(reach.reaches("After a restart."));
    reach.servers.tell("refuse 7");
    reach.servers.tell("cut");
    CHECK(reach.reaches("After an outage."));
    CHECK(reach.shows("devices", "in a session"));
    CHECK(customer::sees("session running", customer::Place::Tray));

    // It signs out nobody who has signed in themselves, and leaves no trace for the agent that comes after
    // that.
    reach.servers.tell("end 1");
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(client.folder() / "params.json"); }));
    const auto screen = client.play("sessions");
    INFO(screen);
    CHECK_FALSE(contains(screen, "logon screen"));
    client.play("sign-out");
    client.play("sign-in");
    CHECK(customer::sees("link online", customer::Place::Tray));
    CHECK_FALSE(contains(customer::play("look", customer::Place::Tray), "session running"));
    CHECK_FALSE(contains(reach.servers.tell("devices"), "in a session"));
    customer::play("revoke", customer::Place::Tray);
    CHECK(customer::sees("credentials revoked", customer::Place::Tray));

    int searched = 0;
    for (const auto& file : password.filesWith(client.machine().folder(), searched))
        FAIL_CHECK(file.string());
    CHECK(searched > 10);
    CHECK(password.commandLine() == "");
    CHECK(number.commandLine() == "");
    CHECK_FALSE(password.isIn(reach.servers.output()));
    for (const auto& event : reach.servers.events()) CHECK_FALSE(password.isIn(event));
}

TEST_CASE("A session that begins anew does so at once, however many there were before it") {
    const Reach reach;
    reach.start();
    constexpr int sessions = 10;
    std::size_t from = 0;
    for (int session = 1; session <= sessions; ++session) {
        const auto number = std::to_string(session);
        from = reach.client.log(InstalledAgent::program, "srv").size();
        reach.servers.tell("reach 1 Anna");
        REQUIRE(reach.shows("customers", number + " picked up by Anna"));
        if (session < sessions) reach.servers.tell("end " + number);
        REQUIRE(Installation::waitFor([&] {
            return contains(reach.servers.tell("devices"), "in a session") == (session == sessions);
        }));
    }
    // Before that there is nothing that could fail.
    REQUIRE(Installation::waitFor([&] {
        return reach.client.log(InstalledAgent::program, "srv").find("MediaSessionCreated", from) !=
               std::string::npos;
    }));
    REQUIRE(customer::sees("system RemoteControlConnected Anna"));
    // The customer has the windows for a moment before the technician does anything.
    std::this_thread::sleep_for(std::chrono::seconds(6));
    reach.servers.tell("chat " + std::to_string(sessions) + " /diag media_fatal_error");
    CHECK(reach.client.waitForLog(InstalledAgent::program, "Session restart needed.", "srv"));
}

TEST_CASE("A computer that a technician restarts stays within reach, also if it does not restart") {
    const Reach reach;
    const auto& client = reach.client;
    reach.start();
    reach.servers.tell("reach 1 Anna");
    REQUIRE(reach.shows("customers", "1 picked up by Anna"));
    REQUIRE(customer::sees("system RemoteControlConnected Anna"));
    const auto restart = [&](const std::string& whatComes) {
        // Refused until there are windows to pause it in.
        return Installation::waitFor([&] {
            reach.servers.tell("say 1 RebootRequest {}");
            std::this_thread::sleep_for(std::chrono::seconds(1));
            return contains(client.play("journal"), whatComes);
        });
    };
    SECTION("it does") {
        REQUIRE(restart("The machine restarts."));
        CHECK(reach.reaches("After a restart."));
    }
    SECTION("it does not") {
        client.play("set restarts noted");
        REQUIRE(restart("A program restarts the computer."));
        // The process checker ends what has 10 seconds to end.
        CHECK_FALSE(Installation::waitFor([&] { return contains(client.play("services"), " stopped"); },
                                          std::chrono::seconds(15)));
    }
}

TEST_CASE("What one technician has not been told, the next one is not told either") {
    const Reach reach;
    reach.start();
    reach.servers.tell("reach 1 Anna");
    REQUIRE(reach.shows("customers", "1 picked up by Anna"));
    REQUIRE(reach.reaches("Hello."));
    reach.servers.tell("refuse 3");
    reach.servers.tell("cut");
    REQUIRE(customer::sees("connection lost"));
    customer::play("say For Anna alone.");
    customer::play("close");
    REQUIRE(Installation::waitFor(
        [&] { return !std::filesystem::exists(reach.client.folder() / "params.json"); }));

    REQUIRE(reach.shows("devices", "Windows 10"));
    reach.servers.tell("reach 1 Ben");
    REQUIRE(reach.shows("customers", "2 picked up by Ben"));
    reach.servers.tell("chat 2 Good morning.");
    REQUIRE(customer::sees("chat Ben: Good morning."));
    customer::play("say For Ben.");
    REQUIRE(customer::sees("chat me: For Ben."));
    for (const auto& event : reach.servers.sessionEvents(2)) CHECK_FALSE(contains(event, "For Anna alone."));
}

TEST_CASE("The screen that a technician has opened is closed again, also when another one takes over") {
    const Reach reach;
    const auto& client = reach.client;
    reach.startWithSignIn();
    SECTION("from a running session") {
        client.play("lock");
        reach.openScreen();
    }
    SECTION("where nobody was signed in") {
        client.play("set sign-in-at-start no");
        client.play("restart");
        REQUIRE(reach.shows("devices", "locked"));
        reach.openScreen();
    }
    SECTION("from one that waits for a restart which does not come") {
        client.play("lock");
        reach.openScreen();
        client.play("set restarts noted");
        REQUIRE(customer::sees("system RemoteControlConnected Anna"));
        // Refused until there are windows to pause it in.
        REQUIRE(Installation::waitFor([&] {
            reach.servers.tell("say 1 RebootRequest {}");
            std::this_thread::sleep_for(std::chrono::seconds(1));
            return contains(client.play("journal"), "A program restarts the computer.");
        }));
    }
    reach.servers.tell("reach 1 Ben");
    reach.servers.tell("take-over 2");
    REQUIRE(reach.shows("customers", "2 picked up by Ben"));
    CHECK(reach.isScreen("active"));
    reach.servers.tell("end 2");
    CHECK(reach.isScreen("locked"));
}

TEST_CASE(
    "Each user's screen opens with the password that they have stored, whoever else has stored theirs") {
    const Reach reach;
    const auto& client = reach.client;
    reach.start();
    const auto first = onlyWord(client.play("get user"));
    const auto sitsDown = [&](const std::string& user) {
        const auto former = client.waitForProcess(InstalledAgent::program);
        client.play("switch-user " + user);
        client.waitForProcess(InstalledAgent::program, former);
        REQUIRE(customer::sees("link online", customer::Place::Tray));
    };
    const auto isScreen = [&](const std::string& user, const std::string& state) {
        return Installation::waitFor([&] {
            const auto sessions = client.play("sessions");
            const auto row = sessions.substr(sessions.find("\\" + user));
            return contains(row.substr(0, row.find('\n')), state);
        });
    };
    REQUIRE(customer::sees("link online", customer::Place::Tray));
    reach.storeCredentials(first, "geheim");
    client.play("user ben standard");
    sitsDown("ben");
    reach.storeCredentials("ben", "offen");

    int sessions = 0;
    for (const auto& user : {first, std::string("ben")}) {
        INFO(user);
        sitsDown(user);
        CHECK(customer::sees("credentials stored", customer::Place::Tray));
        client.play("lock");
        REQUIRE(isScreen(user, "locked"));
        reach.servers.tell("reach 1 Anna");
        const auto number = std::to_string(++sessions);
        REQUIRE(reach.shows("customers", number + " picked up by Anna"));
        CHECK(isScreen(user, "active"));
        reach.servers.tell("end " + number);
        CHECK(isScreen(user, "locked"));
    }
}

TEST_CASE("Windows that can't be started ask the customer later, and the technician does not wait for them") {
    const Reach reach;
    reach.start();
    const auto windows = reach.client.folder() / "VeyradeskUi.exe", held = reach.client.folder() / "held.exe";
    // A virus scanner has taken the program.
    std::filesystem::rename(windows, held);
    reach.servers.tell("reach 1 Anna");
    REQUIRE(reach.shows("customers", "1 picked up by Anna"));
    reach.servers.tell("hold 1");
    reach.servers.tell("ask 1 Anna");
    CHECK(reach.shows("statuses 1", "NoUser"));
    std::filesystem::rename(held, windows);
    CHECK(customer::sees("question RemoteControl Anna"));
}

TEST_CASE("The tray is asked for a proxy's password, before a session and for it") {
    auto proxy = startSquid("digest");
    const Reach reach(&proxy);
    REQUIRE(reach.client.waitForExit(reach.client.start(InstalledAgent::program, {"-regsvc"})) == 0u);
    REQUIRE(customer::sees("question ProxyPassword 127.0.0.1:", customer::Place::Tray));
    customer::play("password anna geheim", customer::Place::Tray);
    REQUIRE(customer::sees("link online", customer::Place::Tray));
    reach.servers.tell("reach 1 Anna");
    REQUIRE(reach.shows("customers", "1 picked up by Anna"));
    CHECK(reach.reaches("Through the proxy."));
    CHECK_FALSE(contains(reach.client.log(InstalledAgent::program, "srv"), "geheim"));

    // It asks for the password in a form that is easier to read.
    makeThief(proxy);
    CHECK(reach.client.waitForLog(InstalledAgent::program, "Authentication method: Basic", "srv"));
    CHECK(stolenBy(proxy).empty());
}

TEST_CASE("The customer's own application has sessions by their key, and no link between them") {
    const Reach reach(nullptr, R"(,"Offline":"1")");
    const auto& client = reach.client;
    REQUIRE(client.waitForExit(client.start("VeyradeskCustomerAttendedApp.exe")) == 0u);
    client.waitForProcess("VeyradeskCustomerAttendedAppUi.exe");
    // One key too many, which must not keep the right one out.
    customer::play("join 999999", customer::Place::Tray);
    CHECK(client.waitForLog("VeyradeskCustomerAttendedApp.exe", "RequestAppletDownloadParam failed."));
    CHECK(reach.servers.links().empty());
    reach.servers.tell("open 654321");
    customer::play("join 654321", customer::Place::Tray);
    REQUIRE(customer::sees("session running", customer::Place::Tray));
    REQUIRE(reach.shows("customers", "1 arrived"));
    reach.servers.tell("ask 1 Anna");
    REQUIRE(customer::sees("question RemoteControl Anna"));
    customer::play("allow");
    reach.servers.tell("pick-up 1 Anna");
    CHECK(reach.reaches("Hello!"));
    customer::play("pause");
    REQUIRE(customer::sees("ScreenSharingPaused Anna"));
    reach.servers.tell("end 1");
    CHECK(customer::sees("session over", customer::Place::Tray));
    CHECK(Installation::waitFor([&] { return reach.servers.links().empty(); }));
    CHECK_FALSE(contains(client.log("VeyradeskCustomerAttendedApp.exe"), "654321"));
    // Who types the next one wants to be helped.
    reach.servers.tell("open 123456");
    customer::play("join 123456", customer::Place::Tray);
    REQUIRE(reach.shows("customers", "2 arrived"));
    reach.servers.tell("pick-up 2 Ben");
    CHECK(customer::sees("RemoteControlConnected Ben"));
    CHECK_FALSE(contains(customer::play("look"), "question"));
}

TEST_CASE(
    "Who has installed the customer's own application goes on with a session that another user has begun") {
    const Reach reach(nullptr, R"(,"Offline":"1")");
    const auto& client = reach.client;
    REQUIRE(client.waitForExit(client.start("VeyradeskCustomerAttendedApp.exe", {"-regsvc"})) == 0u);
    const auto tray = client.waitForProcess("VeyradeskCustomerAttendedAppUi.exe");
    const auto installer = onlyWord(client.play("get user"));
    client.play("user ben administrator");
    client.play("switch-user ben");
    client.waitForProcess("VeyradeskCustomerAttendedAppUi.exe", tray);
    reach.servers.tell("open 654321");
    customer::play("join 654321", customer::Place::Tray);
    REQUIRE(reach.shows("customers", "1 arrived"));
    reach.servers.tell("pick-up 1 Anna");
    CHECK(reach.reaches("Hello!"));
    CHECK_FALSE(contains(customer::play("look"), "question"));
    // What is said before the agent has followed is still for Ben.
    const auto former = client.waitForProcess("VeyradeskCustomerAttendedApp.exe");
    client.play("switch-user " + installer);
    client.waitForProcess("VeyradeskCustomerAttendedApp.exe", former);
    CHECK(customer::sees("system RemoteControlConnected Anna"));
    CHECK(reach.reaches("Who are you?"));
}

TEST_CASE(
    "The service that a technician asks for goes on with the session of the customer's own application") {
    const Reach reach(nullptr, R"(,"Offline":"1")");
    const auto& client = reach.client;
    client.play("set consent decline");
    REQUIRE(client.waitForExit(client.start("VeyradeskCustomerAttendedApp.exe")).has_value());
    client.waitForProcess("VeyradeskCustomerAttendedAppUi.exe");
    reach.servers.tell("open 654321");
    customer::play("join 654321", customer::Place::Tray);
    REQUIRE(reach.shows("customers", "1 arrived"));
    reach.servers.tell("pick-up 1 Anna");
    REQUIRE(reach.reaches("Hello!"));
    client.play("set consent accept");
    reach.servers.tell("command 1 ServiceModeRequest {}");
    REQUIRE(client.waitForLog("VeyradeskCustomerAttendedApp.exe", "Picked up.", "srv"));
    CHECK(reach.reaches("Still there?"));
}
