// Whoever restarts the computer, the session comes back by itself.

#include <csignal>

#include <catch2/catch.hpp>

#include "consent/CustomersWord.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/ScreenSession.h"
#include "support/SupportSession.h"

namespace {

// Its process id tells one run of the client from the next: restart() waits for a different one.
constexpr auto processChecker = "VeyradeskProcessChecker.exe";

// Brings a session to a known point before a test begins: arrived, picked up by Anna, and with one
// chat line on the customer's side. That line, "Before.", is what goesOn() looks for later to see
// that the history has survived.
struct HelpedCustomer : SupportSession {
    explicit HelpedCustomer(const Installation::Arguments& arguments) : SupportSession(arguments) {
        REQUIRE(isListedAs("arrived"));
        technician("pick-up 1 Anna");
        technician("chat 1 Before.");
        REQUIRE(customer::sees("chat Anna: Before."));
    }

    // Both sides can restart the computer.
    void restart(bool isByTechnician) const {
        // Noted before the order is given. Without it, the wait below would be satisfied by the
        // old process, and the test would go on before the restart.
        const auto before = client.waitForProcess(processChecker);
        // Both branches of the conditional have to be void, so the cast drops what play returns.
        isByTechnician ? technician("say 1 RebootRequest {}") : void(client.play("restart"));
        client.waitForProcess(processChecker, before);
    }

    // Looks for the old line before it sends a new one, so the history is checked apart from the
    // connection. The count must be exactly one: none would mean that the page was not opened
    // after the restart, two that it was opened twice.
    void goesOn() const {
        CHECK(isListedAs("picked up by Anna, VM, PIN"));
        CHECK(customer::sees("chat Anna: Before."));
        technician("chat 1 After.");
        CHECK(customer::sees("chat Anna: After."));
        CHECK(count(customer::play("look"), "website ") == 1);
    }
};

} // namespace

TEST_CASE("After a restart the session goes on") {
    // Two generators make four runs, each with a session of its own: either side restarts, with
    // and without the service.
    const bool isByTechnician = GENERATE(true, false);
    const bool isService = GENERATE(true, false);
    INFO(isByTechnician << isService);
    const HelpedCustomer session(isService ? Installation::Arguments{"-regsvc"} : Installation::Arguments{});
    session.restart(isByTechnician);
    session.goesOn();
    CHECK(count(session.client.play("journal"), "The machine restarts.") == 1);
}

TEST_CASE("Who signs out and in again goes on with the session, also where all its programs were ended") {
    const HelpedCustomer session({});
    const auto& client = session.client;
    if (GENERATE(true, false)) {
        // The ids are collected before the first kill, while all three programs are sure to run.
        // The process checker stands first, so it is gone before the programs it watches are
        // killed.
        const auto processes = {client.waitForProcess(processChecker),
                                client.waitForProcess("VeyradeskService.exe"),
                                client.waitForProcess("VeyradeskUi.exe")};
        for (const auto process : processes) kill(static_cast<pid_t>(process), SIGKILL);
    }
    client.play("sign-out");
    client.play("sign-in");
    CHECK(customer::sees("RemoteControlConnected Anna"));
}

TEST_CASE("As a service the client is back before anybody signs in") {
    const HelpedCustomer session({"-regsvc"});
    // From here on a restart ends at a machine where nobody is signed in.
    session.client.play("set sign-in-at-start no");
    session.restart(true);
    CHECK(session.says(R"("user_session_available": false)"));
    CHECK(session.isListedAs("picked up by Anna, VM, PIN"));
    // Once more, at once.
    session.restart(true);
    CHECK(session.isListedAs("picked up by Anna, VM, PIN"));
    // goesOn() reads what the customer sees, so somebody has to be signed in first.
    session.client.play("sign-in");
    session.goesOn();
}

TEST_CASE("Where the user may not restart the computer, the session stays") {
    const HelpedCustomer session({});
    session.client.play("set people-shut-down no");
    session.technician("say 1 RebootRequest {}");
    CHECK(session.says("no right to restart"));
    // The refusal alone does not show that the session still works, a chat line that arrives does.
    session.technician("chat 1 Still here?");
    CHECK(customer::sees("chat Anna: Still here?"));
}

TEST_CASE("After a restart the page with the chat opens once, also for who has none in the windows") {
    const ScreenSession session("800x600", R"("ChatEnabled":"0")", ScreenSession::Client::Service);
    session.client.play("set sign-in-at-start no");
    session.client.play("restart");
    session.client.waitForProcess(processChecker);
    session.client.play("sign-in");
    REQUIRE(customer::sees("/chat"));
    // The connection breaks after the page has opened. Coming back from that must not open a
    // second page, which the count at the end checks.
    session.backend.tell("cut");
    CHECK(customer::sees("SessionReconnecting"));
    session.backend.tell("pick-up 1 Anna");
    session.backend.tell("chat 1 After.");
    CHECK(customer::sees("chat Anna: After."));
    CHECK(count(customer::play("look"), "website ") == 1);
}

TEST_CASE("Who says no while the session takes its leave keeps the computer from restarting") {
    const HelpedCustomer session({"-regsvc"});
    const auto& client = session.client;
    const auto service = client.waitForProcess("VeyradeskService.exe");
    // The order comes a moment before the process hears of the click.
    kill(static_cast<pid_t>(service), SIGSTOP);
    session.technician("say 1 RebootRequest {}");
    // The generator runs the whole test twice, each time with a new session that is stopped at the
    // same point.
    const bool isEnd = GENERATE(false, true);
    // Laid down while the process stands still, so the order and the customer's word are both
    // there when it wakes up.
    consent::CustomersWord::in(client.folder()).add(isEnd ? consent::No::Ended : consent::No::Refused);
    kill(static_cast<pid_t>(service), SIGCONT);
    if (isEnd) {
        CHECK(session.hasEnded());
    } else {
        session.technician("chat 1 Still here?");
        CHECK(customer::sees("chat Anna: Still here?"));
        // A restart would have opened the page with the chat, so its absence is one more sign that
        // there was none.
        CHECK(count(customer::play("look"), "website ") == 0);
    }
    CHECK(count(client.play("journal"), "The machine restarts.") == 0);
}

TEST_CASE("After a restart no other address than a web page's is opened") {
    const ScreenSession session("800x600", R"("ChatEnabled":"0","ChatUrl":"file:\/\/\/etc\/passwd")",
                                ScreenSession::Client::Service);
    // The restart has to hit a session that is already under way, so the test waits for this line
    // first.
    REQUIRE(session.client.waitForLog("VeyradeskService.exe", "start heartbeat checking", "srv"));
    session.client.play("restart");
    CHECK(session.client.waitForLog("VeyradeskService.exe", "is no web address and stays closed", "srv"));
    // Counted after the log has told of the refusal. Earlier, a count of zero might just mean that
    // the client had not got that far.
    CHECK(count(customer::play("look"), "website ") == 0);
}
