// Whose yes it is, to whom, and whether they could read the question: with the real processes.

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <fstream>
#include <functional>
#include <thread>

#include <unistd.h>

#include <catch2/catch.hpp>

#include "common/logging/Logger.h"
#include "common/params/RegistryParams.h"
#include "consent/CustomersWord.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/Disturbance.h"
#include "support/ReachedAgent.h"
#include "support/ScreenSession.h"
#include "support/SupportSession.h"
#include "support/TechnicianAtWork.h"
#include "widgets/Appearance.h"

using namespace std::chrono_literals;

namespace {

constexpr auto service = "VeyradeskService.exe";

// The window that the keys go to is a question: the chat has this width, and no question has.
bool isQuestionOpen() {
    return Installation::waitFor([] {
        // Without an active window the output has no "Geometry", so the wait goes on instead of
        // taking nothing for a question. "Geometry: 400x600" is the chat, "Geometry: 380x200"
        // would be a question.
        const auto size = outputOf("xdotool getactivewindow getwindowgeometry 2> /dev/null");
        return contains(size, "Geometry") && !contains(size, "Geometry: 400x");
    });
}

// This looks once and does not wait, so a caller who expects the window to appear has to wrap it
// in waitFor. It relies on the technician's name being in the window's title.
bool isAskedFor(const std::string& name) {
    return !outputOf("xdotool search --onlyvisible --name '" + name + "' 2> /dev/null").empty();
}

} // namespace

TEST_CASE(
    "Who signs in after the customer is asked anew for the files, and reads nothing that was not for them") {
    const SupportSession session({"-regsvc"});
    const auto& client = session.client;
    REQUIRE(session.isListedAs("arrived"));
    const auto diary = client.machine().folder() / "diary.txt";
    std::ofstream(diary) << "Dear diary";
    // Each call sends a new request and is true only if another event about the diary follows
    // within three seconds. Events of earlier fetches stay in the list, so finding one would prove
    // nothing. A refusal takes the full three seconds.
    const auto fetches = [&] {
        const auto count = [&] {
            const auto events = session.backend.sessionEvents();
            return std::count_if(events.begin(), events.end(),
                                 [](const auto& event) { return contains(event, "diary.txt"); });
        };
        // Counted before the request goes out, or a quick answer would already be in the count and
        // never exceed it.
        const auto before = count();
        session.technician(
            R"(say 1 FileBrowserCommandPayload {"command_type":"RequestFile","command":{"path":")" +
            diary.string() + "\"}}");
        return Installation::waitFor([&] { return count() > before; }, 3s);
    };
    const auto asksForFiles = [&] {
        session.technician(
            R"(say 1 FileBrowserCommandPayload {"command_type":"RequestPermission","command":{}})");
        return customer::sees("question Files");
    };
    session.technician("pick-up 1 Anna");
    session.technician("chat 1 It is the heart.");
    REQUIRE(customer::sees("chat Anna: It is the heart."));
    customer::play("say I am afraid.");
    REQUIRE(customer::sees("chat me: I am afraid."));
    CHECK_FALSE(fetches());
    REQUIRE(asksForFiles());
    customer::play("allow");
    // The yes may take effect only after the customer's click has returned, so the request itself
    // is repeated until one succeeds.
    CHECK(Installation::waitFor(fetches));
    // A colleague begins without it.
    session.technician("hand-over 1 Eve");
    CHECK_FALSE(fetches());
    // Anna had the customer's yes before, but it ended when she handed over and does not come back
    // with her.
    session.technician("hand-over 1 Anna");
    CHECK_FALSE(fetches());

    // Some of it reaches the service only when somebody else is there.
    session.technician("refuse 5");
    session.technician("cut");
    session.technician("chat 1 The PIN is 4711.");
    customer::play("say I owe money.");
    // Noted before the switch, so that the wait below can't be satisfied by the service of the
    // first user.
    const auto first = client.waitForProcess(service);
    // A computer that is put into a dock looks like another one, and is none.
    common::RegistryParams(R"(SYSTEM\CurrentControlSet\Control\SystemInformation)",
                           std::make_unique<common::Logger>("Dock"), common::IParams::AccessLevel::ReadWrite)
        .setValue("SystemProductName", "Docked");
    client.play("user Bertha standard");
    client.play("switch-user Bertha");
    client.waitForProcess(service, first);
    // The session goes on with the same technician although somebody else sits there now. That is
    // what makes the following checks necessary.
    REQUIRE(session.isListedAs("picked up by Anna, VM, PIN"));
    session.technician("chat 1 Who are you?");
    // Once this line is visible, the new user's chat has been filled, and what is missing from it
    // is really withheld rather than late.
    REQUIRE(customer::sees("chat Anna: Who are you?"));
    CHECK_FALSE(fetches());
    const auto seen = customer::play("look");
    // One word for each thing that must stay hidden: Anna's message, the customer's answer, the
    // name of the fetched file, and the two lines written during the cut.
    for (const auto* const hidden : {"heart", "afraid", "diary", "money", "4711"})
        CHECK_FALSE(contains(seen, hidden));
    REQUIRE(asksForFiles());
    customer::play("allow");
    CHECK(Installation::waitFor(fetches));

    // Who comes back finds everything as it was.
    const auto second = client.waitForProcess(service);
    // The inner call runs first and supplies the name of the customer to whom the computer goes
    // back.
    client.play("switch-user " + client.play("get user"));
    client.waitForProcess(service, second);
    REQUIRE(customer::sees("chat me: I am afraid."));
    CHECK(customer::sees("chat me: I owe money."));
    CHECK(customer::sees("diary.txt"));
    CHECK(customer::sees("4711"));
    // It works in both directions: what was written to Bertha is not shown to the first customer
    // either.
    CHECK_FALSE(contains(customer::play("look"), "Who are you?"));
    // The chat comes back with its reader, but the yes to the files does not, neither the first
    // customer's nor Bertha's.
    CHECK_FALSE(fetches());
}

TEST_CASE("Who fills the disk is asked anew, too, and reads nothing that was not for them") {
    // Without root the test ends here with a warning and does not fail, before anything has been
    // set up.
    if (geteuid() != 0) {
        WARN("This takes a disk of its own, and the rights of root.");
        return;
    }
    // Declared before the agent, so that it is there when the agent is installed and is taken down
    // only after it: locals are destroyed in reverse order.
    const OwnDisk disk;
    const ReachedAgent reach;
    reach.start();
    // The disk fills up only after the agent has started, so it is the change of users that has to
    // manage without space.
    const FullDisk full(reach.client.folder());
    reach.servers.tell("reach 1 Anna");
    REQUIRE(reach.shows("customers", "picked up"));
    reach.servers.tell("chat 1 The PIN is 4711.");
    // The first customer must have read the PIN, or its absence from Bertha's windows would prove
    // nothing.
    REQUIRE(customer::sees("4711"));
    const auto ui = reach.client.waitForProcess("VeyradeskUi.exe");
    reach.client.play("user Bertha standard");
    reach.client.play("switch-user Bertha");
    reach.client.waitForProcess("VeyradeskUi.exe", ui);
    reach.servers.tell("chat 1 Who are you?");
    REQUIRE(customer::sees("Who are you?"));
    CHECK_FALSE(contains(customer::play("look"), "4711"));
}

TEST_CASE("A no on a full disk keeps the technician out, or is asked for again") {
    if (geteuid() != 0) {
        WARN("This takes a disk of its own, and the rights of root.");
        return;
    }
    const OwnDisk disk;
    const SupportSession session;
    const auto& client = session.client;
    REQUIRE(session.isListedAs("arrived"));
    // A restart is then only noted in the journal, where the end of this test looks for it, and
    // does not end the test.
    client.play("set restarts noted");
    session.technician("ask 1 Eve");
    REQUIRE(customer::sees("question RemoteControl Eve"));
    // The disk is filled between the question and the answer, so the no finds no room to be
    // written down.
    const FullDisk full(client.folder());
    customer::play("decline");
    const auto main = client.waitForProcess(service);
    // Both processes are looked up before the first is killed, as the list is complete when the
    // loop begins. SIGKILL leaves them no chance to save or pass on the answer, so whatever was
    // only in memory is gone.
    for (const auto process : {client.waitForProcess("VeyradeskUi.exe"), main})
        kill(static_cast<pid_t>(process), SIGKILL);
    client.waitForProcess(service, main);
    session.technician("pick-up 1 Eve");
    REQUIRE(customer::sees("connection there"));
    // A restart needs the customer's yes, so it shows whether the new service has taken the lost
    // no for one.
    session.technician("say 1 RebootRequest {}");
    // That something does not happen can't be waited for, so the full time has to pass before the
    // journal is read.
    std::this_thread::sleep_for(5s);
    CHECK_FALSE(contains(client.play("journal"), "restarts the computer"));
}

TEST_CASE("Who locks the screen has not said yes") {
    const ScreenSession session("1280x800", {}, ScreenSession::Client::Whole);
    const auto& [backend, client] = std::tie(session.backend, session.client);
    const auto isAnswered = [&] {
        return contains(backend.tell("statuses 1"), "RemoteControlPermissionResponse");
    };
    // The journal keeps its entries: once a restart is noted, each later call is true at once. So
    // the call that expects one has to be the last.
    const auto restarts = [&] {
        backend.tell("say 1 RebootRequest {}");
        return Installation::waitFor(
            [&] { return contains(client.play("journal"), "restarts the computer"); }, 3s);
    };
    client.play("set restarts noted");
    backend.tell("pick-up 1 Eve");
    backend.tell("ask 1 Eve");
    REQUIRE(isQuestionOpen());
    client.play("lock");
    // It would answer itself meanwhile.
    std::this_thread::sleep_for(appearance::untilYes + 3s);
    CHECK_FALSE(isAnswered());
    backend.tell("resume 1");
    // The missing answer is not enough: a command that needs the yes must have no effect behind
    // the lock either.
    CHECK_FALSE(restarts());
    client.play("unlock");
    REQUIRE(isQuestionOpen());
    // More time than the question needs to answer itself has passed behind the lock. If that time
    // counted, the yes would come right after unlocking, and these two checks would find it.
    CHECK_FALSE(restarts());
    CHECK_FALSE(isAnswered());
    // The question answers itself now.
    CHECK(Installation::waitFor(isAnswered, appearance::untilYes + 11s));
    CHECK(restarts());
}

TEST_CASE("After \"Not now\", the chat offers to resume, and the technician hears of it") {
    const ScreenSession session("1280x800", {}, ScreenSession::Client::Whole);
    // The closing quote is left out, so the answer is compared only by its beginning.
    const auto hears = [&](const std::string& answer) {
        return Installation::waitFor(
            [&] { return contains(session.backend.tell("statuses 1"), R"("response": ")" + answer); });
    };
    session.backend.tell("ask 1 Eve");
    REQUIRE(isQuestionOpen());
    // The Escape key stands for "Not now" here, and reaches the technician as "Denied".
    runOnHost("xdotool key Escape");
    REQUIRE(hears("Denied"));
    // The button at the top.
    CHECK(Installation::waitFor([&] {
        // The click is part of what is repeated, because the chat may not yet be the active window
        // when the question closes. The position counts from that window's upper left corner.
        runOnHost("xdotool mousemove --window $(xdotool getactivewindow) 256 25 click 1");
        return contains(session.backend.tell("statuses 1"), R"("response": "Accepted")");
    }));
}

TEST_CASE("Once the customer has said no, they are asked for each new technician") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    session.technician("ask 1 Eve");
    REQUIRE(customer::sees("question RemoteControl Eve"));
    customer::play("decline");
    CHECK(session.says(R"("response": "Denied")"));
    // It takes back a "Not now", of which the technician hears.
    customer::play("resume");
    CHECK(session.says(R"("response": "Accepted")"));
    // The customer has meanwhile accepted Eve, so she is connected without another question.
    session.technician("pick-up 1 Eve");
    REQUIRE(customer::sees("RemoteControlConnected Eve"));

    session.technician("hand-over 1 Ben");
    // Taking back the no was meant for Eve. Ben is new, so the customer is asked again.
    REQUIRE(customer::sees("question RemoteControl Ben"));
    const auto main = session.client.waitForProcess(service);
    // The service dies while Ben's question is still open, and the new one must neither forget it
    // nor take it for answered.
    kill(static_cast<pid_t>(main), SIGKILL);
    session.client.waitForProcess(service, main);
    // Once more, in the name of the new process.
    REQUIRE(Installation::waitFor([] {
        const auto seen = customer::play("look");
        // The first and the last find differ only if the question is there at least twice. Without
        // any, both are npos, and with a single one both are the same place, so the wait goes on
        // in either case.
        return seen.find("question RemoteControl Ben") != seen.rfind("question RemoteControl Ben");
    }));
    REQUIRE(session.isListedAs("picked up by Ben, VM, PIN"));
    // The question is still unanswered, so the technician's command has to come back without
    // effect. Only after the yes below is Ben connected.
    session.technician(
        R"(say 1 CustomerCommandPayload {"command_type":"SetBlankScreen","command":{"blank":true}})");
    CHECK(session.says(R"("blanked": false)"));
    customer::play("allow");
    CHECK(customer::sees("RemoteControlConnected Ben"));
}

TEST_CASE("A technician who comes behind a lock reads how it stands, and the customer their name") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    session.client.play("lock");
    session.technician("ask 1 Anna");
    // Nobody can answer behind the lock, and the technician is told so instead of being left
    // waiting.
    CHECK(session.says(R"("response": "NoUser")"));
    session.technician("pick-up 1 Anna");
    CHECK(session.isListedAs("picked up by Anna"));
    session.client.play("unlock");
    CHECK(customer::sees("RemoteControlConnected Anna"));

    customer::play("pause");
    REQUIRE(customer::sees("ScreenSharingPaused Anna"));
    const auto countPauses = [&] {
        // The output holds everything since the beginning, so a count says something only in
        // comparison with an earlier one. The search goes on one character behind each find, or it
        // would find the same place forever.
        const auto output = session.backend.output();
        int count = 0;
        for (auto at = output.find("CustomerScreenShareCommand"); at != std::string::npos;
             at = output.find("CustomerScreenShareCommand", at + 1))
            ++count;
        return count;
    };
    session.client.play("lock");
    session.technician("hold 1");
    // The pause from before the lock has already been counted here. Only a further command, after
    // the technician asks again, makes the number grow.
    const auto before = countPauses();
    session.technician("ask 1 Anna");
    CHECK(Installation::waitFor([&] { return countPauses() > before; }));
}

TEST_CASE("Who takes over need not wait for an answer to somebody else") {
    const ScreenSession session("1280x800", {}, ScreenSession::Client::Whole);
    session.backend.tell("pick-up 1 Anna");
    session.backend.tell("ask 1 Eve");
    // Eve's question has to be on the screen first, otherwise there would be nothing for Dora to
    // replace.
    REQUIRE(Installation::waitFor([] { return isAskedFor("Eve"); }));
    session.backend.tell("hand-over 1 Dora");
    CHECK(Installation::waitFor([] { return isAskedFor("Dora"); }, 15s));
    // One look is enough, since Dora's question is already there and Eve's must have made way for
    // it.
    CHECK_FALSE(isAskedFor("Eve"));
}

TEST_CASE("What a technician clicks and types in the customer's chat does nothing there") {
    const ScreenSession session("1280x800", {}, ScreenSession::Client::Whole);
    const TechnicianAtWork technician(session.backend);
    int left = 0, top = 0, width = 0, height = 0;
    REQUIRE(Installation::waitFor([&] {
        // xdotool counts the title bar twice. A click below the window would take the keyboard from it.
        const auto place = outputOf(
            "xwininfo -id $(xdotool getactivewindow 2> /dev/null) 2> /dev/null |"
            " awk '/Absolute|Width|Height/ {print $NF}'");
        // The four numbers come in the order in which xwininfo prints them: left, top, width,
        // height. If there is no window yet, nothing is read, the width stays 0 and the wait goes
        // on. Comparing the width makes sure that it is the chat that was measured.
        std::sscanf(place.c_str(), "%d %d %d %d", &left, &top, &width, &height);
        return width == appearance::chatWidth;
    }));
    // The technician's pointer has to arrive on the customer's screen first. Without working
    // remote control, the clicks below would do nothing for the wrong reason.
    REQUIRE(Installation::waitFor([&] {
        technician.screen.act("mousemove " + technician.at(20, 20));
        return isPointerAt(20, 20, 1s);
    }));
    // The button with the paperclip is somewhere there, and the line that is written.
    const auto click = [&](const std::function<void(int, int)>& at) {
        // A grid over the lowest 75 pixels, in five rows. A window 400 wide gets 20 columns, from
        // 10 to 390, which makes 100 clicks. The caller decides whose hand clicks.
        for (int y = top + height - 75; y < top + height; y += 15) {
            for (int x = left + 10; x < left + width; x += 20) at(x, y);
        }
    };
    const auto isAskedForFile = [] {
        return Installation::waitFor(
            [] { return !outputOf("xdotool search --onlyvisible --name '^Open' 2> /dev/null").empty(); }, 2s);
    };
    click([&](int x, int y) {
        technician.screen.act("mousemove " + technician.at(x, y) + " click 1 sleep 0.02");
    });
    CHECK_FALSE(isAskedForFile());
    technician.screen.act("type --delay 20 'I agree'");
    technician.screen.act("key Return");
    // The customer writes after the technician, so this line is the mark behind which nothing of
    // the technician's can still be on its way.
    runOnHost("xdotool type --delay 20 'I wait'");
    runOnHost("xdotool key Return");
    const auto says = [&](const std::string& text) {
        const auto events = session.backend.sessionEvents();
        return std::any_of(events.begin(), events.end(),
                           [&](const auto& event) { return contains(event, text); });
    };
    CHECK(Installation::waitFor([&] { return says("I wait"); }));
    CHECK_FALSE(says("I agree"));
    // The customer's hand finds it.
    click([](int x, int y) {
        runOnHost("xdotool mousemove " + std::to_string(x) + ' ' + std::to_string(y) + " click 1");
    });
    // The same grid opens the file dialog when the customer clicks. So it does hit the button, and
    // the technician's clicks failed because they were the technician's.
    CHECK(isAskedForFile());
}
