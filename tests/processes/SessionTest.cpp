// Support sessions from the PIN to the goodbye, with the real processes: a technician at the stand-in, a
// customer who is played without windows.

#include <algorithm>
#include <chrono>
#include <csignal>
#include <fstream>
#include <thread>

#include <catch2/catch.hpp>

#include "common/params/JsonFileParams.h"
#include "common/params/Parameters.h"
#include "platform/desktop/MachineMessages.h"
#include "platform/system/Shutdown.h"
#include "support/ActAs.h"
#include "support/Activity.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/MachineScreen.h"
#include "support/ReachedAgent.h"
#include "support/SecretSearch.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"
#include "support/SupportSession.h"
#include "support/UserProxy.h"
#include "wtsapi32.h"

using namespace std::chrono_literals;

namespace {

// The tests find processes and log lines by these names. The first is also the program that a
// customer starts by hand, so a launcher and the lasting main process go by the same name.
constexpr auto service = "VeyradeskService.exe";
constexpr auto userInterface = "VeyradeskUi.exe";
constexpr auto processChecker = "VeyradeskProcessChecker.exe";

// Both halves of what copies() counts have to be 1. A lost line gives a 0 and a doubled one a 2,
// and a pair such as {1, 2} fails as well, so one comparison covers both kinds of mistake.
constexpr std::pair once{1, 1};

} // namespace

TEST_CASE("A technician helps a customer who has a PIN") {
    const SupportSession session;
    REQUIRE(session.isListedAs("arrived"));

    // Carla is declined first, to show that a refusal neither ends the session nor keeps the next
    // technician from asking.
    session.technician("ask 1 Carla");
    REQUIRE(customer::sees("question RemoteControl Carla"));
    customer::play("decline");
    // Whoever asks next has to wait a moment.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    session.technician("ask 1 Anna");
    REQUIRE(customer::sees("question RemoteControl Anna"));
    // Switched off again, it would empty the clipboard of somebody who has allowed nothing.
    session.technician("clipboards 1 on");
    session.technician(R"(happen 1 ChatMessageReceived {"source":"Technician","text":"May I?"})");
    REQUIRE(customer::sees("May I?"));
    // The chat line was sent after the clipboards were switched on. Once it is seen, the earlier
    // command has had its turn, so a clipboard that is still not shared is held back by the
    // missing permission and not merely late.
    CHECK_FALSE(contains(customer::play("look"), "clipboard shared"));
    customer::play("allow");
    session.technician("pick-up 1 Anna");
    session.technician("chat 1 How can I help?");
    REQUIRE(customer::sees("chat Anna: How can I help?"));
    customer::play("say My printer is asleep.");
    CHECK(session.copies("My printer is asleep.") == once);

    REQUIRE(customer::sees("clipboard shared"));
    session.technician("clipboard 1 wake-up");
    REQUIRE(customer::sees("clipboard wake-up"));
    customer::play("copy snore");
    // The forbidden address goes first and the harmless one second. When the second is seen, the
    // first has been dealt with, and the later search for "passwd" in what the customer saw can
    // tell that it was dropped.
    session.technician("website 1 file:///etc/passwd");
    session.technician("website 1 https://127.0.0.1/drivers");
    CHECK(customer::sees("website https://127.0.0.1/drivers"));
    customer::play("pause");
    CHECK(customer::sees("ScreenSharingPaused Anna"));
    session.technician("hold 1");
    session.technician("resume 1");
    session.technician("hand-over 1 Ben");
    session.technician("record 1 on");
    CHECK(customer::sees("SessionRecording"));
    CHECK(customer::sees("SessionTransferred Ben"));
    CHECK_FALSE(contains(customer::play("look"), "passwd"));

    // Whatever the technician wants done has an answer, also where it can't be done.
    const auto command = [&](const std::string& kind, const std::string& json) {
        // The kind fills the middle of the message's name:
        // "FileTransfer_FileBrowserCommands_FileBrowser" becomes
        // "SolvaneProtocol_FileTransfer_FileBrowserCommands_FileBrowserCommandPayload", followed
        // by a space and the JSON.
        session.technician("say 1 SolvaneProtocol_" + kind + "CommandPayload " + json);
    };
    command("Customer_CustomerCommands_Customer",
            R"({"command_type":"ToggleWallpaper","command":{"show_wallpaper":false}})");
    command("Customer_CustomerCommands_Customer",
            R"({"command_type":"ServiceModeRequest","command":{"username":"a","password":"b"}})");
    command("FileTransfer_FileBrowserCommands_FileBrowser",
            R"({"command_type":"BrowseFolder","command":{"path":"C:"}})");
    command("Customer_CustomerCommands_Customer",
            R"({"command_type":"SetBlankScreen","command":{"blank":true}})");
    // An answer is what counts, not success: the request asked for true, and the client has to
    // report that the screen is not blanked.
    CHECK(session.says(R"("blanked": false)"));
    // The pause is for whoever helps.
    customer::play("resume");
    // By now Ben has taken over from Anna, under whom the pause began. The customer must still be
    // able to end it.
    REQUIRE(customer::sees("ControlResumed"));
    // Nobody but the customer knows that they have paused.
    session.technician(R"(happen 1 RemoteAccessEventPayload {"event_type":"Paused","event":{}})");
    // Its answer comes after the made-up pause event, so seeing the version shows that the event
    // has been passed. Without this, the next check could succeed just by looking too early.
    session.technician("chat 1 /diag get_applet_version");
    REQUIRE(customer::sees("applet_version == 5.11.0.2250"));
    CHECK_FALSE(contains(customer::play("look"), "ScreenSharingPaused Ben"));
    for (const auto* answer : {"ClipboardChanged", "CustomerScreenShareCommand", "WallpaperResult",
                               "ServiceStatus", "FolderContent"}) {
        INFO(answer);
        CHECK(contains(session.backend.output(), answer));
    }

    session.technician("end 1");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
    CHECK(session.backend.links().empty());
    // Joined into one text, the events only have to contain each tag somewhere. Neither their
    // order nor which event carries a tag is checked.
    std::string events;
    for (const auto& event : session.backend.events()) events += event;
    for (const auto* tag :
         {"health-service-starting", "health-session-connected", "health-session-connect-accepted",
          "health-ui-connected", "health-session-remote-control-permission-request",
          "health-session-remote-control-permission-response", "rcs-quit-reason",
          "health-service-quit-requested"}) {
        INFO(tag);
        CHECK(contains(events, tag));
    }
    // The word comes from the customer's own chat line, "My printer is asleep." Events tell how
    // the session went, and must not carry what was said in it.
    CHECK_FALSE(contains(events, "printer"));
}

// Each mishap runs through survives(), one after the other in the same session, so a later one
// also meets whatever the earlier ones have left behind. The chat grows all the while, which is
// why each line has to be unique.
TEST_CASE("A session outlives whatever happens to the client, and no line of its chat is lost or doubled") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto& client = session.client;
    client.waitForProcess(userInterface);

    int number = 0;
    const auto survives = [&](const char* what, const std::function<void()>& happen) {
        INFO(what);
        const auto line = "line " + std::to_string(++number) + ".";
        happen();
        // Both write before anybody can have noticed.
        customer::play("say customer " + line);
        session.technician("chat 1 technician " + line);
        CHECK(session.copies("customer " + line) == once);
        CHECK(session.copies("technician " + line) == once);
        CHECK(session.isListedAs("picked up by Anna, VM, PIN"));
    };
    // Gives back a function for survives() to call later. The program's name is captured by value,
    // because the parameter is gone by then; the client is the test's own and outlives the calls.
    const auto killed = [&](const char* program) {
        return [&client, program] {
            const auto process = client.waitForProcess(program);
            kill(static_cast<pid_t>(process), SIGKILL);
            // With the killed process as second argument, this waits for a successor. Without it,
            // the old process could still be taken for the answer.
            client.waitForProcess(program, process);
        };
    };
    // The same checks without a mishap. If this one fails, the chat itself is at fault and not the
    // way the client recovers.
    survives("nothing", [] {});
    survives("a killed main process", killed(service));
    survives("a main process that hangs and takes a line with it", [&] {
        const auto hanging = client.waitForProcess(service);
        kill(static_cast<pid_t>(hanging), SIGSTOP);
        customer::play("say Is it frozen?");
        kill(static_cast<pid_t>(hanging), SIGKILL);
        CHECK(session.copies("Is it frozen?") == once);
    });
    // Here the windows and the main process both go, so neither can hand the unsent lines to the
    // other. "Hello?" is said once before and once during the hang, to show that an equal line is
    // neither taken for the old one nor sent again with it.
    survives("windows that end with a main process that hangs", [&] {
        customer::play("say Hello?");
        REQUIRE(session.copies("Hello?") == once);
        const auto hanging = client.waitForProcess(service);
        const auto ui = client.waitForProcess(userInterface);
        kill(static_cast<pid_t>(hanging), SIGSTOP);
        // The first has come back before, and is in the chat that the next windows get.
        for (const auto* line : {"Hello?", "Nobody answers."}) customer::play(std::string("say ") + line);
        const auto file = client.machine().folder() / "error.txt";
        std::ofstream(file) << "Out of paper";
        customer::play("send " + file.string());
        int searched = 0;
        // The line has not been delivered yet and has to outlast both processes, but it must not
        // be readable in the client's folder. The count of searched files guards against a search
        // that found nothing because it looked at nothing.
        CHECK(SecretSearch("Nobody answers.").filesWith(client.folder(), searched).empty());
        CHECK(searched > 0);
        for (const auto process : {ui, hanging}) kill(static_cast<pid_t>(process), SIGKILL);
        client.waitForProcess(userInterface, ui);
        CHECK(session.copies("Nobody answers.") == once);
        // One copy from before the hang and one from during it make two in either half. {1, 1}
        // would mean that the second was mistaken for the first, {3, 3} that the first was sent
        // again.
        CHECK(Installation::waitFor([&] { return session.copies("Hello?") == std::pair(2, 2); }));
        CHECK(customer::sees("file Finished error.txt"));
        CHECK(session.copies("error.txt").first == 1);
    });
    survives("a killed user interface", killed(userInterface));
    survives("a killed process checker", [&] {
        // Noted before the watchdog is killed. Taken afterwards, it might already be the new
        // window, and the wait below would then be for a successor that has no reason to come.
        const auto ui = client.waitForProcess(userInterface);
        killed(processChecker)();
        // It starts the others anew.
        client.waitForProcess(userInterface, ui);
    });
    survives("a link that is cut", [&] { session.backend.tell("cut"); });
    survives("a main process that is killed while the link is away", [&] {
        // The refusals have to be in place before the cut. The other way round, the client could
        // be connected again before the first one takes effect, and the link would hardly be away.
        session.backend.tell("refuse 3");
        session.backend.tell("cut");
        // Only once the customer has been told about the lost link is it certain that the next
        // line is written without one.
        REQUIRE(customer::sees("SessionReconnecting"));
        customer::play("say While the link was away.");
        // What still lies unread in a message queue goes with the process.
        std::this_thread::sleep_for(300ms);
        killed(service)();
    });
    // survives() checks only the lines it writes itself. This one was written before the kill,
    // with neither a link nor, soon after, the process that had taken it.
    CHECK(session.copies("While the link was away.") == once);
    survives("a locked screen", [&] {
        client.play("lock");
        client.play("unlock");
    });
    survives("a customer who signs out and in", [&] {
        const auto ui = client.waitForProcess(userInterface);
        client.play("sign-out");
        // The old window has to be gone before the customer signs in again, or the sign-in would
        // meet a sign-out that is not finished.
        CHECK(Installation::waitFor([&] { return client.running(userInterface).empty(); }));
        client.play("sign-in");
        client.waitForProcess(userInterface, ui);
    });
    survives("a restart of the computer", [&] {
        const auto ui = client.waitForProcess(userInterface);
        client.play("restart");
        client.waitForProcess(userInterface, ui);
    });

    customer::play("close");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
    CHECK(session.isListedAs("ended"));
}

TEST_CASE("A session waits for a service that is silent, and for one that refuses it") {
    const SupportSession session;
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    session.backend.tell("silent");
    // The silence has to be noticed before the customer writes, so that the line falls into the
    // outage. It then has to outlast the refusals as well, and still arrive once.
    REQUIRE(customer::sees("connection lost"));
    customer::play("say Are you there?");
    session.backend.tell("back");
    session.backend.tell("refuse 12");
    CHECK(session.copies("Are you there?") == once);
    CHECK(session.isListedAs("picked up by Anna"));
}

TEST_CASE("A session goes on when its remote control has failed, and when its watchdog has") {
    const SupportSession session;
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto& client = session.client;
    // The failure is to strike a picture that has begun. The log line is awaited so that the
    // command below does not come before there is anything to fail.
    REQUIRE(client.waitForLog(service, "MediaSessionCreated"));
    // Without the customer's windows it would be refused.
    session.technician("chat 1 Hello.");
    REQUIRE(customer::sees("chat Anna: Hello."));
    // Taken before the failure, so that the wait after it can tell the new main process from the
    // old. The reason in the log then shows that it ended because of the remote control and not by
    // some other accident.
    const auto main = client.waitForProcess(service);
    session.technician("chat 1 /diag media_fatal_error");
    client.waitForProcess(service, main);
    CHECK(client.waitForLog(service, "Quit with reason: RcFailed"));
    customer::play("say Is the picture back?");
    CHECK(session.copies("Is the picture back?") == once);
    CHECK(session.isListedAs("picked up by Anna, VM, PIN"));

    const auto watchdog = client.waitForProcess(processChecker);
    const auto windows = client.waitForProcess(userInterface);
    // The watchdog goes first. In the other order it could bring the windows back before it is
    // killed itself, and the test would not show that they return without it.
    for (const auto process : {watchdog, windows}) kill(static_cast<pid_t>(process), SIGKILL);
    client.waitForProcess(userInterface, windows);
    customer::play("say Are you still there?");
    CHECK(session.copies("Are you still there?") == once);
}

TEST_CASE("A session that ends while its watchdog is gone leaves nothing that Windows would start") {
    // The whole test runs once for each value, first without arguments and then with "-regsvc",
    // each time with a fresh session.
    const auto mode = GENERATE(as<Installation::Arguments>(), Installation::Arguments{},
                               Installation::Arguments{"-regsvc"});
    const SupportSession session(mode);
    REQUIRE(session.isListedAs("arrived"));
    const auto& client = session.client;
    // Looks for either trace that would bring the client back: a service that is still registered,
    // or an entry under RunOnce, which Windows runs at the next sign-in. A service that is stopped
    // and marked as deleted counts as gone. The two spaces in that text are part of what is
    // compared.
    const auto isStarted = [&] {
        const auto services = client.play("services");
        return (contains(services, "VDKRemoteSupport_attended") && !contains(services, "stopped  deleted")) ||
               contains(client.play("registry HKCU/Software/Microsoft/Windows/CurrentVersion/RunOnce"),
                        "Veyradesk");
    };
    // Without this, the last check would also succeed if the client had never left a trace, or if
    // the search looked in the wrong place.
    REQUIRE(isStarted());
    for (const auto process : client.running(processChecker)) kill(static_cast<pid_t>(process), SIGKILL);
    session.technician("end 1");
    CHECK(session.isRemoved());
    CHECK(Installation::waitFor([&] { return !isStarted(); }));
}

TEST_CASE("However often a customer starts the client, it is there once") {
    const auto mode = GENERATE(as<Installation::Arguments>(), Installation::Arguments{},
                               Installation::Arguments{"-regsvc"});
    // Set up by hand, as the client has to be started several times. The order matters: the PIN is
    // opened before the parameters are fetched with it, and both happen before the first start.
    const StandIn backend;
    const Installation client;
    const MachineScreen screen;
    trustAuthority();
    backend.tell("open 123456");
    backend.download("/downloadApplet?pin=123456", client.folder() / "params.json");
    const auto isThereOnce = [&] {
        return client.running(processChecker).size() == 1 && client.running(service).size() == 1 &&
               client.running(userInterface).size() == 1;
    };

    // A double click, and one more.
    std::vector<std::uint32_t> launchers;
    // All three are started before any is waited for, so that they overlap and compete for being
    // the one that stays.
    for (int click = 0; click < 3; ++click) launchers.push_back(client.start(service, mode));
    // A launcher is the same program as the service and could be counted with it. The count below
    // only means something once the launchers have ended.
    for (const auto launcher : launchers) client.waitForExit(launcher);
    const auto process = client.waitForProcess(processChecker);
    REQUIRE(Installation::waitFor(
        [&] { return backend.tell("customers").find("arrived") != std::string::npos; }));
    CHECK(Installation::waitFor(isThereOnce));

    // Later, and in whatever way.
    for (const auto& arguments : {Installation::Arguments{}, Installation::Arguments{"-regsvc"}}) {
        // With the client already there, another start gives up with exit code 4, whichever way it
        // is tried. The count and the watchdog's process are the same afterwards, so the running
        // client was neither doubled nor replaced.
        CHECK(client.waitForExit(client.start(service, arguments)) == 4u);
        CHECK(isThereOnce());
        CHECK(client.running(processChecker) == std::vector{process});
    }
    CHECK(backend.tell("customers").find("arrived") != std::string::npos);
}

TEST_CASE(
    "A client that can't begin says so, asks no further, and removes itself once the customer closes it") {
    // The first one does not know the PIN.
    const std::string address = GENERATE(as<std::string>(), "own", "", "https://elsewhere.example");
    // Together with the address above this makes six runs, three addresses in two modes.
    const auto mode = GENERATE(as<Installation::Arguments>(), Installation::Arguments{},
                               Installation::Arguments{"-regsvc"});
    INFO(address << ' ' << mode.size());
    const StandIn backend;
    const auto website = address == "own" ? backend.url() : address;
    // The folder's name has a space, an ampersand and parentheses, which mean something to a
    // command shell. Starting from such a folder and removing it at the end both have to cope with
    // them.
    const Installation client("Tom & Ann (1)/client");
    trustAuthority();
    std::ofstream(client.folder() / "params.json")
        << R"({"PinCode":"000000","WebsiteUrl":")" << website << R"("})";
    // The launcher ends with 0 although no session can begin. The customer learns of the failure
    // from the message, not from the exit code.
    REQUIRE(client.waitForExit(client.start(service, mode)) == 0u);
    REQUIRE(customer::sees("system SupportKeyUnknown"));
    // Longer than a try, or a new start, would be away.
    std::this_thread::sleep_for(std::chrono::seconds(7));
    const auto said = backend.output();
    const auto first = said.find("InitPrivateSession");
    CHECK((first != said.npos) == (address == "own"));
    // The second search starts one place behind the first hit, so it finds only a further request.
    // None at all passes too, as the check before has already settled when there has to be one.
    CHECK((first == said.npos || said.find("InitPrivateSession", first + 1) == said.npos));
    customer::play("close");
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(client.folder()); }));
    CHECK(Installation::waitFor([&] {
        const auto services = client.play("services");
        return !contains(services, "VDKRemoteSupport") || contains(services, "stopped  deleted");
    }));
}

TEST_CASE("A customer who comes before the servers are back waits for them, and knows it") {
    const StandIn backend;
    const Installation client;
    const MachineScreen screen;
    trustAuthority();
    backend.tell("open 123456");
    backend.download("/downloadApplet?pin=123456", client.folder() / "params.json");
    backend.tell("answer 503");
    REQUIRE(client.waitForExit(client.start(service)) == 0u);
    REQUIRE(customer::sees("system ServersSilent"));
    // Set before the servers are back, so that the first attempts after that are still turned away
    // and the client has to go on trying by itself.
    backend.tell("refuse 5");
    backend.tell("back");
    REQUIRE(Installation::waitFor([&] { return contains(backend.tell("customers"), "arrived"); }));
    backend.tell("pick-up 1 Anna");
    backend.tell("chat 1 There you are.");
    CHECK(customer::sees("chat Anna: There you are."));
}

TEST_CASE("Whoever stands in a proxy's place gets no password, and the proxy gets it again") {
    auto proxy = startSquid("digest");
    // Kept before the thief takes the place, as this is what turns the proxy back into itself
    // further down.
    const auto configuration = contentsOf(proxy.folder() / "configuration");
    const SupportSession session({}, &proxy);
    REQUIRE(customer::sees("question ProxyPassword 127.0.0.1:"));
    customer::play("password anna geheim");
    REQUIRE(session.isListedAs("arrived"));

    makeThief(proxy);
    // Counts how often the part occurs. Each search begins one place after the last hit, so the
    // loop moves on and ends when nothing more is found.
    const auto count = [](const std::string& text, const std::string& part) {
        int number = 0;
        for (auto at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++number;
        return number;
    };
    // The first question is the one answered above, the second comes from the thief. It is left
    // unanswered, so nothing the customer types now can explain how the session gets through
    // later.
    REQUIRE(
        Installation::waitFor([&] { return count(customer::play("look"), "question ProxyPassword") == 2; }));

    proxy.stop();
    std::ofstream(proxy.folder() / "configuration") << configuration;
    proxy.start();
    // No password has been typed since the real proxy came back. That the chat arrives shows that
    // the one given at the beginning was used again.
    session.technician("pick-up 1 Anna");
    session.technician("chat 1 There you are.");
    CHECK(customer::sees("chat Anna: There you are."));
    CHECK(stolenBy(proxy).empty());
}

TEST_CASE("A proxy's password is asked for once, and opens every way to the servers") {
    // Two in a row: the first one has to say that the second is away.
    auto next = startSquid("basic");
    const auto proxy = startTinyproxy(next.port());
    const SupportSession session({}, &proxy);
    REQUIRE(customer::sees("question ProxyPassword 127.0.0.1:"));
    customer::play("password anna geheim");
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    session.technician("chat 1 Well done.");
    CHECK(customer::sees("chat Anna: Well done."));

    // A new start, while the proxy is in trouble, relies on the password and waits for better times.
    next.stop();
    // The main process is killed while the second proxy is down, so its successor starts into the
    // trouble. The log line is awaited before the proxy returns; otherwise the new process might
    // never have met the failure.
    const auto& client = session.client;
    const auto first = client.waitForProcess(service);
    kill(static_cast<pid_t>(first), SIGKILL);
    client.waitForProcess(service, first);
    CHECK(client.waitForLog(service, "ProxyProtocolError"));
    next.start();
    session.technician("chat 1 Are you back?");
    CHECK(customer::sees("chat Anna: Are you back?"));

    // Also the one that the service process takes when its logger process gets nothing through. What has
    // failed while the proxy was away waits long for another attempt, but not with a new process.
    const auto second = client.waitForProcess(service);
    kill(static_cast<pid_t>(second), SIGKILL);
    client.waitForProcess(service, second);
    session.technician("chat 1 And now?");
    CHECK(customer::sees("chat Anna: And now?"));
    // The logger process tells whoever is connected when the trouble begins.
    CHECK(Installation::waitFor([&] {
        // The log also holds the starts of earlier processes. Comparing the last occurrences makes
        // sure that the connection belongs to the latest logger process and not to one that is
        // gone.
        const auto log = client.log(service);
        return log.rfind("Connected local socket") > log.rfind("Start Logger Process");
    }));
    // The servers refuse first, and the log has to show it before they are back. Only then is the
    // event that arrives afterwards one that went through trouble on its way.
    session.technician("answer 503");
    const auto sender = client.folder() / "TelemetrySender";
    std::filesystem::copy_file(built("tests/TelemetrySender"), sender);
    REQUIRE(std::system(("'" + sender.string() + "' Updater 0 5 > /dev/null").c_str()) == 0);
    CHECK(client.waitForLog(service, "denied with the following status code: 503"));
    session.technician("back");
    CHECK(Installation::waitFor([&] {
        const auto events = session.backend.events();
        return std::any_of(events.begin(), events.end(), [](const std::string& event) {
            return contains(event, R"("facility":"FoundationLog")");
        });
    }));

    const auto seen = customer::play("look");
    // First and last question are the same one, so there was no second. That there was one at all
    // has been required at the start of the test.
    CHECK(seen.find("question") == seen.rfind("question"));
    CHECK_FALSE(contains(session.client.log(service), "geheim"));
}

TEST_CASE("A file that meets another proxy than the session asks for that one's password") {
    const auto next = startSquid("basic");
    const auto open = startOpenProxy(next.port());
    const SupportSession session({}, &open);
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto closed = startSquid("basic");
    // Changed only after the session has come through the open proxy without a password. The file
    // then meets the closed one, and its question has to be answered before the upload can finish.
    setUserProxy("127.0.0.1:" + std::to_string(closed.port()));
    const auto file = session.client.machine().folder() / "report.pdf";
    std::ofstream(file) << "abc";
    customer::play("send '" + file.string() + "'");
    REQUIRE(customer::sees("question ProxyPassword 127.0.0.1"));
    customer::play("password anna geheim");
    CHECK(customer::sees("file Finished report.pdf"));
}

TEST_CASE("Who has followed a link is in the session at once, and comes back to it after a crash") {
    const SupportSession session({}, nullptr, SupportSession::Way::Link);
    REQUIRE(session.isListedAs("arrived"));
    // That request goes with a PIN. Who comes by a link must get in without it.
    CHECK_FALSE(contains(session.backend.output(), "InitPrivateSession"));
    session.technician("pick-up 1 Anna");
    const auto main = session.client.waitForProcess(service);
    // Without the customer's windows it would be refused.
    session.technician("chat 1 Hello.");
    REQUIRE(customer::sees("chat Anna: Hello."));
    // It leaves a report.
    session.technician("chat 1 /diag sim_crash_service");
    session.client.waitForProcess(service, main);
    // Exactly one report for one crash. The wait is needed because the new process may be there
    // before the report has arrived.
    CHECK(Installation::waitFor([&] { return session.backend.crashReports().size() == 1; }));
    session.technician("chat 1 Welcome back.");
    CHECK(customer::sees("chat Anna: Welcome back."));
}

TEST_CASE("The most talkative log opens nobody's way into the session, nor to what the customer has opened") {
    const SupportSession session({"-LogLevel", "0"}, nullptr, SupportSession::Way::Link);
    REQUIRE(session.isListedAs("arrived"));
    const auto& client = session.client;
    const auto number =
        common::JsonFileParams(client.folder() / "params.json", common::IParams::AccessLevel::ReadOnly)
            .getValue(param::SessionId);
    // Makes sure that the number has really been read. The search through the logs would prove
    // nothing with a wrong one.
    REQUIRE(number.size() == 32);
    session.technician("pick-up 1 Anna");
    // Without the customer's windows there would be none.
    session.technician("chat 1 Hello.");
    REQUIRE(customer::sees("chat Anna: Hello."));
    // The word stands in the query and in the fragment, so the logs have to leave out both parts
    // of the address. The same word is searched for in every line below.
    session.technician("website 1 https://127.0.0.1/drivers?key=geheim#geheim");
    REQUIRE(customer::sees("website https://127.0.0.1/drivers"));
    const auto process = client.waitForProcess(service);
    // The crash makes the logs cover a failing process and a new start too, and the question for
    // the level afterwards shows that the successor still logs at 0.
    session.technician("chat 1 /diag sim_crash_service");
    client.waitForProcess(service, process);
    session.technician("chat 1 Welcome back.");
    REQUIRE(customer::sees("chat Anna: Welcome back."));
    session.technician("chat 1 /diag get_log_level");
    REQUIRE(customer::sees("get_log_level == 0"));
    int logs = 0;
    for (const auto& file : std::filesystem::recursive_directory_iterator(client.folder())) {
        const auto folder = file.path().parent_path().filename();
        // Only files that end in ".log" and lie directly in a folder named "appdata" or "logs" are
        // read.
        if (file.path().extension() != ".log" || (folder != "appdata" && folder != "logs")) continue;
        ++logs;
        std::ifstream stream(file.path());
        for (std::string line; std::getline(stream, line);) {
            INFO(file.path().filename() << ": " << line);
            CHECK_FALSE(contains(line, number));
            CHECK_FALSE(contains(line, "geheim"));
        }
    }
    // At least four logs have to have been read. With fewer, the search would have missed some of
    // the processes and its silence would mean little.
    CHECK(logs > 3);
}

TEST_CASE("Without a service, the client comes back with its user") {
    const SupportSession session;
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto& client = session.client;
    // The second sign-out shows that coming back does not use up the means of coming back: the
    // client has to prepare for it anew each time.
    for (const auto* const goes : {"sign-out", "restart", "sign-out"}) {
        INFO(goes);
        const auto former = client.waitForProcess(service);
        client.waitForProcess(userInterface);
        client.play(goes);
        // Only a sign-out needs the sign-in to be played; after the restart the test expects the
        // client without it. The comparison is made with a std::string, as two plain pointers
        // would be compared by address.
        if (goes == std::string("sign-out")) client.play("sign-in");
        client.waitForProcess(service, former);
        CHECK(session.isListedAs("picked up by Anna, VM, PIN"));
    }
    session.technician("chat 1 Welcome back.");
    CHECK(customer::sees("chat Anna: Welcome back."));
}

TEST_CASE("A session of the agent keeps the customer's window alive by itself") {
    const ReachedAgent reached;
    reached.start();
    const auto& [servers, client, screen] = reached;
    servers.tell("reach 1 Anna");
    REQUIRE(reached.shows("customers", "picked up by Anna"));
    const auto first = client.waitForProcess(userInterface);
    client.play("sign-out");
    client.play("sign-in");
    const auto window = client.waitForProcess(userInterface, first);
    REQUIRE(customer::sees("system RemoteControlConnected Anna"));
    // Also when everybody was to be closed, and then was not.
    const auto agent = client.waitForProcess(InstalledAgent::program);
    // The system first asks whether the session may end, then says with FALSE that it does not. An
    // agent that had stopped looking after the window at the question has to take it up again,
    // which the kill below tries out.
    REQUIRE(platform::postToProcess(agent, WM_QUERYENDSESSION, 0, ENDSESSION_CLOSEAPP));
    REQUIRE(platform::postToProcess(agent, WM_ENDSESSION, FALSE, ENDSESSION_CLOSEAPP));
    // The window is killed only after the agent has dealt with the cancellation. Before that, a
    // missing window could also be due to the shutdown it was still expecting.
    REQUIRE(client.waitForLog(InstalledAgent::program, "handleSessionChangeEvent: ShutdownCancelled", "srv"));
    kill(static_cast<pid_t>(window), SIGKILL);
    client.waitForProcess(userInterface, window);

    servers.tell("end 1");
    // The end of the session closes the window for good, but the agent itself stays, and as the
    // same process as before.
    CHECK(Installation::waitFor([&] { return client.running(userInterface).empty(); }));
    CHECK(client.running(InstalledAgent::program) == std::vector{agent});
}

TEST_CASE("A session comes back after a shutdown that is called off") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto former = session.client.waitForProcess(service);
    // The main process is replaced although the computer goes on running, and the technician still
    // has the session as before.
    session.client.play("end-session");
    session.client.waitForProcess(service, former);
    CHECK(session.isListedAs("picked up by Anna, VM, PIN"));
}

TEST_CASE("A session follows whoever takes the computer's own screen") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto& client = session.client;
    const auto process = client.waitForProcess(service);
    const auto window = client.waitForProcess(userInterface);
    client.play("user Bertha standard");
    client.play("switch-user Bertha");
    client.waitForProcess(service, process);
    client.waitForProcess(userInterface, window);
    // What was written before is for who sat there.
    CHECK(Installation::waitFor([&] {
        session.technician("chat 1 Is it you?");
        return contains(customer::play("look"), "Is it you?");
    }));
}

TEST_CASE("The customer's window is kept alive, whatever other people do at the computer") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    const auto& client = session.client;
    client.play("user Bertha standard");
    const auto comesBack = [&](const char* what) {
        INFO(what);
        const auto window = client.waitForProcess(userInterface);
        kill(static_cast<pid_t>(window), SIGKILL);
        client.waitForProcess(userInterface, window);
    };
    const auto connected = client.play("connect Bertha");
    // The session's number is what follows the last space. std::stoi skips that space and stops at
    // whatever comes after the digits, so " 3" with a line break becomes "3".
    const auto other = std::to_string(std::stoi(connected.substr(connected.rfind(' '))));
    // The space at the end separates the command from the number that is appended, as in "lock 3".
    // The comparison below has to include it too.
    for (const auto* const does : {"lock ", "sign-out "}) {
        CHECK_FALSE(contains(client.play(does + other), "no session"));
        // The watchdog must have noticed the other person's lock or sign-out before the window is
        // killed. Otherwise the window might return only because the event had not been handled
        // yet.
        REQUIRE(client.waitForLog(
            processChecker, does == std::string("lock ") ? "WTS_SESSION_LOCK" : "WTS_SESSION_LOGOFF", "srv"));
        comesBack(does);
    }
}

TEST_CASE("A sign-out that meets the picture at its start is told as a sign-out") {
    const SupportSession session;
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto& client = session.client;
    // The first one starts; the one after the cut can't.
    client.waitForProcess("ZizovIzovevIdi.exe");
    // As the system has it from the first moment of a sign-out on, and until this process ends.
    platform::closeSession(WTSGetActiveConsoleSessionId());
    // The cut makes the client start its picture again, now in a session that is already closing.
    // The order is needed: the first picture has to be running before the session is marked, or it
    // would not start either.
    session.technician("cut");
    REQUIRE(client.waitForLog(service, "The media program can't be started"));
    client.play("sign-out");
    CHECK(session.says("SignedOut"));
    CHECK_FALSE(contains(session.backend.output(), "media program"));
}

TEST_CASE("A client at which nothing happens lets the processor sleep") {
    const SupportSession session;
    REQUIRE(session.isListedAs("arrived"));
    session.client.waitForProcess(userInterface);
    // What belongs to the start is over by then.
    std::this_thread::sleep_for(3s);

    const auto activity = watchActivity(5s);
    INFO(activity.description());
    // Of every process: the watchdog, the service, its logger process, its crash handlers, the user
    // interface.
    CHECK(!activity.threads.empty());
    // Twenty in five seconds are four a second, for all processes together. The check before it
    // matters, because a measurement that caught no thread would also stay below the limit.
    CHECK(activity.total().wakeUps <= 20);
}
