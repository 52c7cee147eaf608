// The customer pauses and ends a session with somebody who tries to prevent it: real processes, a real X
// server, a real browser.

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <memory>
#include <thread>

#include <catch2/catch.hpp>

#include "consent/CustomersWord.h"
#include "interprocess/IpcMessage.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/CustomerHand.h"
#include "support/ParameterFile.h"
#include "support/ReachedAgent.h"
#include "support/ScreenSession.h"
#include "support/ServerProcess.h"
#include "support/SupportSession.h"

using namespace std::chrono_literals;

namespace {

constexpr auto service = "VeyradeskService.exe";
constexpr auto userInterface = "VeyradeskUi.exe";
constexpr auto processChecker = "VeyradeskProcessChecker.exe";
constexpr auto mediaProgram = "ZizovIzovevIdi.exe";

// A window in which something moves all the time, on the customer's screen.
class Clock {
public:
    // The shell and setpriv replace themselves with xterm, which is told to end if its parent
    // dies, so no clock outlives a crashed test. The inner loop prints the time about every 50 ms;
    // reading from a descriptor that never delivers anything serves as its pause. The "e" keeps
    // other child processes from inheriting the pipe.
    Clock()
        : _program(popen("exec setpriv --pdeathsig TERM xterm -fs 40 -fa Mono -geometry 20x5+0+0 -e "
                         "bash -c 'exec 3<> <(:); while :; do echo $EPOCHREALTIME; read -t 0.05 -u 3; done' "
                         "2> /dev/null",
                         "we")) {}
    ~Clock() {
        // Closing the pipe waits for the program's end, and the clock never ends by itself, so its
        // window goes first.
        runOnHost("xdotool search --class xterm windowkill");
        pclose(_program);
    }
    Clock(const Clock&) = delete;
    Clock& operator=(const Clock&) = delete;

private:
    std::FILE* const _program;
};

// Milliseconds since the epoch by the system clock, because they are compared with Date.now() in
// the browser.
std::int64_t now() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

// What the technician sees of the moving screen.
class Sight {
public:
    // Waits for a video with a size, then has the page compare each frame, shrunk to 80 by 60,
    // with the last one. A change after more than 300 ms of rest sets began; a change within 500
    // ms of the previous one sets lastNews. With changes at 1000, 1050, 4000 and 4050, began ends
    // at 4000, while lastNews stays at 1050 until 4050. Neither is declared, so both are globals
    // that later calls can read.
    explicit Sight(const ScreenPage& page) : _browser(page.browser()) {
        _browser.waitFor("document.querySelector('#screen video').videoWidth");
        _browser.waitFor(R"((() => {
            const video = document.querySelector('#screen video');
            const pixels = new OffscreenCanvas(80, 60).getContext('2d', {willReadFrequently: true});
            let last, previous = 0;
            // A single picture may be one that the browser has kept until the connection ended.
            const look = () => {
                video.requestVideoFrameCallback(look);
                pixels.drawImage(video, 0, 0, 80, 60);
                const seen = pixels.getImageData(0, 0, 80, 60).data.join();
                if (seen === last) return;
                last = seen;
                if (Date.now() - previous > 300) began = Date.now();
                if (Date.now() - previous < 500) lastNews = Date.now();
                previous = Date.now();
            };
            look();
            return true;
        })())");
    }

    // The moment of the call is written into the condition as a number, so movement seen before
    // the call doesn't count.
    void moves() const {
        _browser.waitFor("Date.now() - lastNews < 200 && " + std::to_string(now()) + " < lastNews");
    }
    // How long after that moment it began to move again, if it has stopped at all.
    std::chrono::milliseconds beganAfter(std::int64_t moment) const {
        // Makes sure that began belongs to the current movement. Had the picture not rested for
        // more than 300 ms, began would be older than the moment and the result negative, which
        // passes each "less than a second" check.
        moves();
        return std::chrono::milliseconds(std::stoll(_browser.waitFor("began")) - moment);
    }
    // How long after that moment the last new picture came.
    std::chrono::milliseconds lastAfter(std::int64_t moment) const {
        // Doesn't wait for movement, unlike beganAfter. With a moment of 10000 and a last picture
        // at 9800 the result is -200 ms, so a negative value means that nothing new has come
        // since.
        return std::chrono::milliseconds(std::stoll(_browser.waitFor("lastNews")) - moment);
    }

private:
    const Browser& _browser;
};

// A session in which a technician sees the moving screen.
struct WatchedSession : ScreenSession {
    explicit WatchedSession(Client kind = Client::Played) : ScreenSession("800x600", {}, kind) {
        sight.moves();
    }

    // The order matters: the page needs the base's backend, and the sight needs the page, whose
    // browser it refers to until it is destroyed.
    const Clock clock;
    const ScreenPage page{backend};
    const Sight sight{page};
};

// Looks up the processes at each call, so it also reaches one started a moment ago, and does
// nothing if none is running.
void signal(const Installation& client, const char* program, int signal) {
    for (const auto process : client.running(program)) kill(static_cast<pid_t>(process), signal);
}

// Each poll looks at the programs again, so one that is started anew while others are still ending
// keeps this waiting.
bool haveEnded(const Installation& client, std::initializer_list<const char*> programs) {
    return Installation::waitFor([&] {
        return std::all_of(programs.begin(), programs.end(),
                           [&](const char* program) { return client.running(program).empty(); });
    });
}

} // namespace

TEST_CASE("Pause and end work within seconds, whatever the service process does") {
    const ScreenSession session("800x600");
    const auto& client = session.client;
    const Clock clock;
    const ScreenPage page(session.backend);
    const Sight sight(page);
    sight.moves();

    const auto hanging = client.waitForProcess(service);
    // A stopped process can't react to anything, so the pause has to take effect without its help.
    kill(static_cast<pid_t>(hanging), SIGSTOP);
    auto click = now();
    customer::play("pause");
    // It must not be replaced at once, only after it has had time to answer.
    CHECK_FALSE(client.waitForExit(hanging, 1s));
    // Waits for a service process with another id than the stopped one.
    client.waitForProcess(service, hanging);
    CHECK(now() - click < 5'000);
    page.isTold("The customer has paused");
    customer::play("resume");
    sight.moves();

    session.backend.tell("chat 1 /diag sim_mainthread_stuck 120");
    // Gives the command time to reach the service before the customer clicks.
    std::this_thread::sleep_for(2s);
    click = now();
    customer::play("close");
    CHECK(haveEnded(client, {service, userInterface, processChecker, mediaProgram}));
    // Read after all programs are gone, so the limit covers the whole way from the click to the
    // last process.
    CHECK(now() - click < 15'000);
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(client.folder()); }));
}

TEST_CASE("The customer's word holds although everything crashes in that moment") {
    const WatchedSession session(ScreenSession::Client::Service);
    // Ties references to the session's members; nothing is copied.
    const auto& [backend, client, page, sight] =
        std::tie(session.backend, session.client, session.page, session.sight);
    // The case runs three times, and the second value is the program that crashes first.
    const auto [word, first] = GENERATE(table<std::string, const char*>(
        {{"pause", userInterface}, {"close", userInterface}, {"close", processChecker}}));
    INFO(word << ", " << first);
    // Remembered in order to tell the restarted service from this one.
    const auto main = client.waitForProcess(service);
    // The technician sees that the customer is about to press.
    backend.tell("chat 1 /diag sim_mainthread_stuck 3");
    std::this_thread::sleep_for(1500ms);
    // The main thread is still stuck now, so the word is given before the service can act on it.
    customer::play(word);
    const auto said = now();
    // The first program appears twice in this list. Its second signal hits whatever runs under
    // that name by then, or nothing.
    for (const auto* const program : {first, userInterface, processChecker, service})
        signal(client, program, SIGSEGV);
    if (word == "close") {
        CHECK(haveEnded(client, {service, userInterface, processChecker, mediaProgram}));
        CHECK(Installation::waitFor([&] { return !std::filesystem::exists(client.folder()); }));
        CHECK(Installation::waitFor(
            [&] { return backend.tell("customers").find("ended") != std::string::npos; }));
    } else {
        client.waitForProcess(service, main);
        page.isTold("The customer has paused");
        // Longer than the 4 seconds allowed below, so a picture that came back after the restart
        // would be noticed.
        std::this_thread::sleep_for(5s);
    }
    // What had been sent before may still have been shown.
    CHECK(sight.lastAfter(said) < 4s);
}

TEST_CASE("The picture is back within a second of whatever lets the technician see it") {
    const WatchedSession session(ScreenSession::Client::Service);
    const auto& [backend, client, sight] = std::tie(session.backend, session.client, session.sight);
    // Measures how long the picture takes to return after an event. The rest beforehand lets a
    // stopped picture stand still for more than 300 ms, without which Sight would not record a new
    // beginning. The moment is taken before the event, so the event's own duration counts, too.
    const auto checkPicture = [&](const char* what, const auto& happens) {
        std::this_thread::sleep_for(2s);
        const auto moment = now();
        happens();
        const auto delay = sight.beganAfter(moment);
        INFO(what << ": " << delay.count() << " ms");
        CHECK(delay < 1s);
    };
    // Each step prepares the state that the next measurement ends: paused, asked, on hold, locked.
    customer::play("pause");
    checkPicture("resume", [] { customer::play("resume"); });
    backend.tell("ask 1 Alex");
    // The answer can only be given once the question is on the screen.
    REQUIRE(customer::sees("question RemoteControl Alex"));
    checkPicture("let's start", [] { customer::play("allow"); });
    backend.tell("hold 1");
    checkPicture("return from hold", [&] { backend.tell("resume 1"); });
    client.play("lock");
    checkPicture("unlock", [&] { client.play("unlock"); });
    const auto windows = client.waitForProcess(userInterface);
    // Here the picture is still moving when the windows are killed. If it goes on without a
    // noticeable gap, the delay is negative and passes.
    checkPicture("new windows", [&] {
        kill(static_cast<pid_t>(windows), SIGKILL);
        client.waitForProcess(userInterface, windows);
    });
}

TEST_CASE("What the windows had just written down when they crashed has been said") {
    const WatchedSession session;
    const auto& [backend, client, page, sight] =
        std::tie(session.backend, session.client, session.page, session.sight);
    const auto no = GENERATE(consent::No::Refused, consent::No::Ended);
    // Written straight into the client's folder, as if the windows had got that far and no
    // further.
    consent::CustomersWord::in(client.folder()).add(no);
    const auto windows = client.waitForProcess(userInterface);
    // SIGKILL leaves the windows no chance to pass the word on themselves.
    kill(static_cast<pid_t>(windows), SIGKILL);
    // A refusal leaves the session alive and can be taken back with "resume"; an end takes all
    // programs with it.
    if (no == consent::No::Refused) {
        client.waitForProcess(userInterface, windows);
        page.isTold("The customer has paused");
        customer::play("resume");
        sight.moves();
    } else {
        CHECK(Installation::waitFor(
            [&] { return backend.tell("customers").find("ended") != std::string::npos; }));
        CHECK(haveEnded(client, {service, userInterface, processChecker, mediaProgram}));
    }
}

TEST_CASE("Who says no while the service hangs, and then crashes, has said no") {
    const WatchedSession session;
    const auto& [backend, client, page, sight] =
        std::tie(session.backend, session.client, session.page, session.sight);
    // Puts the session on hold and has a technician ask for control, then waits until the customer
    // can see the question.
    const auto ask = [&](const std::string& technician) {
        backend.tell("hold 1");
        backend.tell("ask 1 " + technician);
        REQUIRE(customer::sees("question RemoteControl " + technician));
    };
    ask("Eve");
    const auto hanging = client.waitForProcess(service);
    signal(client, service, SIGSTOP);
    customer::play("decline");
    // It crashes before it has heard it.
    signal(client, service, SIGSEGV);
    // The crash signal stays pending while the process is stopped. Continuing it delivers the
    // crash, so the service can't get to the answer first.
    signal(client, service, SIGCONT);
    client.waitForProcess(service, hanging);
    // Taken when the new process is there, so that pictures from before don't count.
    const auto declined = now();
    backend.tell("resume 1");
    REQUIRE(session.client.waitForLog(service, "Picked up"));
    std::this_thread::sleep_for(5s);
    // Negative means that no new picture came during the 5 seconds after the technician was back.
    CHECK(sight.lastAfter(declined) < 0s);

    // The new process has not heard the answer, and has asked once more.
    customer::play("decline");
    // By who then goes on, and had no question before.
    ask("Alex");
    customer::play("allow");
    backend.tell("resume 1");
    sight.moves();
}

TEST_CASE("An agent that hangs starts anew, and keeps the word of whoever sits there") {
    const ReachedAgent reached;
    reached.start();
    const auto& [servers, client, screen] = reached;
    servers.tell("reach 1 Anna");
    REQUIRE(reached.shows("customers", "picked up by Anna"));
    REQUIRE(customer::sees("RemoteControlConnected Anna"));
    // Makes the agent hang, gives it the customer's word and waits until a process with another id
    // has taken its place.
    const auto obeys = [&](const std::string& word) {
        // Until then the customer could not have paused it.
        std::this_thread::sleep_for(3s);
        const auto hanging = client.waitForProcess(InstalledAgent::program);
        servers.tell("chat 1 /diag sim_mainthread_stuck 600");
        // The agent must already hang when the word is given.
        std::this_thread::sleep_for(1s);
        customer::play(word);
        client.waitForProcess(InstalledAgent::program, hanging);
    };
    obeys("pause");
    CHECK(customer::sees("ScreenSharingPaused Anna"));
    CHECK(reached.shows("customers", "picked up by Anna"));
    customer::play("resume");
    CHECK(customer::sees("ControlResumed"));
    obeys("close");
    // The session's parameters are gone, but the agent is installed on this computer and has to
    // stay reachable, so the device is still listed.
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(client.folder() / "params.json"); }));
    CHECK(reached.shows("devices", "Windows 10"));
    const auto agent = client.waitForProcess(InstalledAgent::program);
    std::this_thread::sleep_for(4s);
    // Still the same single process after 4 seconds, so the agent has settled and isn't being
    // restarted over and over.
    CHECK(client.running(InstalledAgent::program) == std::vector{agent});
}

TEST_CASE("A technician who picks up at an agent's computer can work there within a second") {
    const ReachedAgent reached;
    reached.start();
    reached.servers.tell("reach 1 Anna");
    REQUIRE(reached.shows("customers", "picked up by Anna"));
    // Taken once the pickup is visible at the server, so starting and reaching the agent isn't
    // part of the measured time.
    const auto pickedUp = now();
    // The chat says so once the technician may.
    CHECK(customer::sees("RemoteControlConnected Anna"));
    const auto delay = now() - pickedUp;
    CHECK(delay < 1000);
}

TEST_CASE("An agent's technician sees the screen again within a second of a crash of the windows") {
    const ReachedAgent reached;
    const auto& client = reached.client;
    reached.start();
    reached.servers.tell("reach 1 Alex");
    REQUIRE(reached.shows("customers", "picked up by Alex"));
    const Clock clock;
    const ScreenPage page(reached.servers);
    const Sight sight(page);
    // Repeated, because the windows have to come back as quickly after the third crash as after
    // the first.
    for (int crash = 0; crash < 3; ++crash) {
        sight.moves();
        std::this_thread::sleep_for(2s);
        const auto windows = client.waitForProcess(userInterface);
        const auto moment = now();
        kill(static_cast<pid_t>(windows), SIGKILL);
        client.waitForProcess(userInterface, windows);
        // Waits for movement before it calculates, so a picture that stays away fails here instead
        // of looking quick.
        const auto delay = sight.beganAfter(moment);
        INFO(delay.count() << " ms");
        CHECK(delay < 1s);
    }
}

TEST_CASE("An agent's next session begins without the last one's no") {
    const ReachedAgent reached;
    reached.start();
    reached.servers.tell("reach 1 Anna");
    REQUIRE(customer::sees("RemoteControlConnected Anna"));
    customer::play("pause");
    REQUIRE(customer::sees("ScreenSharingPaused Anna"));
    // Remembered so that the wait below can tell the next session's windows from these.
    const auto windows = reached.client.waitForProcess(userInterface);
    reached.servers.tell("end 1");
    // The first session must be completely over before the next one begins.
    REQUIRE(Installation::waitFor([&] { return reached.client.running(userInterface).empty(); }));
    reached.servers.tell("reach 1 Ben");
    reached.client.waitForProcess(userInterface, windows);
    CHECK(customer::sees("RemoteControlConnected Ben"));
}

TEST_CASE("Without windows to pause it in, a technician sees nothing") {
    const ScreenSession session("800x600", {}, ScreenSession::Client::Whole);
    const auto& client = session.client;
    const Clock clock;
    const ScreenPage page(session.backend);
    const Sight sight(page);
    sight.moves();
    // The program can't be started again.
    const auto windows = client.waitForProcess(userInterface);
    // The link leads to the file the windows were really started from. It is renamed before the
    // kill, or they could be started again in between.
    const auto program = std::filesystem::read_symlink("/proc/" + std::to_string(windows) + "/exe");
    const auto aside = program.parent_path() / "aside";
    std::filesystem::rename(program, aside);
    kill(static_cast<pid_t>(windows), SIGKILL);
    const auto gone = now();
    std::this_thread::sleep_for(5s);
    // Allows for pictures that were already on their way when the windows died.
    CHECK(sight.lastAfter(gone) < 1s);
    // Nor does a new main process show anything.
    const auto main = client.waitForProcess(service);
    kill(static_cast<pid_t>(main), SIGKILL);
    client.waitForProcess(service, main);
    std::this_thread::sleep_for(5s);
    // Still measured from the death of the windows: neither the old service process nor the new
    // one may have shown anything since.
    CHECK(sight.lastAfter(gone) < 1s);
    CHECK(client.running(userInterface).empty());
    std::filesystem::rename(aside, program);
    // Nobody starts the windows here; the client has to do so by itself once their program is
    // back.
    sight.moves();
}

TEST_CASE("A pause ends by the customer's word alone, and what is copied meanwhile stays private") {
    const ScreenSession session("800x600");
    const auto& [backend, client] = std::tie(session.backend, session.client);
    const Clock clock;
    const ScreenPage page(backend);
    const Sight sight(page);
    backend.tell("clipboards 1 on");
    REQUIRE(customer::sees("clipboard shared"));
    // Copies a text and looks for it at the server for up to 3 seconds. Each call needs a text of
    // its own, or an earlier one would be found.
    const auto isSent = [&](const std::string& text) {
        customer::play("copy " + text);
        return Installation::waitFor(
            [&] { return backend.tell("statuses 1").find(text) != std::string::npos; }, 3s);
    };
    sight.moves();
    CHECK(isSent("for-everybody"));

    // Pausing, resuming and pausing again leaves an older "resume" behind, which must not win
    // after a restart.
    customer::play("pause");
    page.isTold("The customer has paused");
    customer::play("resume");
    sight.moves();
    customer::play("pause");
    page.isTold("The customer has paused");
    // Kills windows and service together, so that neither can tell the other about the pause. Both
    // ids are taken first to recognise the new processes.
    const auto restart = [&] {
        const auto windows = client.waitForProcess(userInterface), main = client.waitForProcess(service);
        for (const auto process : {windows, main}) kill(static_cast<pid_t>(process), SIGKILL);
        client.waitForProcess(service, main);
        client.waitForProcess(userInterface, windows);
        page.isTold("The customer has paused");
    };
    restart();
    // The server claims that the session has been resumed. That isn't the customer's word, so the
    // pause has to survive it and the next restart.
    backend.tell(
        "happen 1 SolvaneProtocol_Session_RemoteAccessEvents_RemoteAccessEventPayload "
        R"({"event_type":"Resumed","event":{}})");
    restart();
    const auto restarted = now();
    CHECK_FALSE(isSent("my-password"));
    // Converted to a string because waitFor waits for a value that counts as true, which "0" does
    // and the number 0 doesn't. The result comes back with its quotes.
    CHECK(page.browser().waitFor("String(document.querySelector('#screen video').videoWidth)") == "\"0\"");
    CHECK(sight.lastAfter(restarted) < 0s);

    customer::play("resume");
    sight.moves();
    CHECK(isSent("for-you"));
    backend.tell("hold 1");
    backend.tell("ask 1 Sam");
    REQUIRE(customer::sees("question RemoteControl Sam"));
    customer::play("decline");
    backend.tell("resume 1");
    page.isTold("The customer does not allow it");
    // After a refusal the clipboard stays private as well, not just the picture.
    CHECK_FALSE(isSent("my-diary"));
    // "Let's start" is a yes to everything said before.
    customer::play("pause");
    backend.tell("hold 1");
    backend.tell("ask 1 Zoe");
    REQUIRE(customer::sees("question RemoteControl Zoe"));
    customer::play("allow");
    backend.tell("resume 1");
    sight.moves();
}
