// A technician who sees the customer's screen: real processes, a real X server, a real browser.

#include <algorithm>
#include <catch2/catch.hpp>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <fstream>
#include <memory>
#include <thread>

#include <unistd.h>

#include "remote-control/Whiteboard.h"
#include "support/Built.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/ParameterFile.h"
#include "support/ScreenSession.h"

namespace {

constexpr auto service = "VeyradeskService.exe";
constexpr auto mediaProgram = "ZizovIzovevIdi.exe";

// Colours on the customer's screen, above everything else, 32 pixels wide and high.
class Patches {
public:
    void paint(int x, int y, int colour) {
        auto& board = _boards.emplace_back();
        REQUIRE(board.init());
        REQUIRE(board.setBoardSize(x, y, 32, 32));
        REQUIRE(board.show());
        REQUIRE(board.drawRectangle(0, 0, 32, 32, colour >> 16, colour >> 8, colour));
    }

private:
    std::deque<rc::Whiteboard> _boards;
};

void killAndWait(const Installation& client, const char* program) {
    const auto process = client.waitForProcess(program);
    kill(static_cast<pid_t>(process), SIGKILL);
    client.waitForProcess(program, process);
}

constexpr int red = 0xC83232, green = 0x32A050, blue = 0x3250C8, yellow = 0xE0C040;

} // namespace

TEST_CASE("A technician sees the customer's screen, each monitor of it, for as long as the customer likes") {
    const ScreenSession session("1024x768");
    Patches patches;
    patches.paint(0, 0, red);
    patches.paint(992, 0, green);
    patches.paint(0, 736, blue);
    patches.paint(992, 736, yellow);

    const ScreenPage page(session.backend);
    const auto& browser = page.browser();
    page.sees("1024x768", 10, 10, red);
    page.sees("1024x768", 1010, 10, green);
    page.sees("1024x768", 10, 750, blue);
    page.sees("1024x768", 1010, 750, yellow);
    browser.click("#screen button", "Delay");
    browser.waitFor("/^\\d+ ms$/.test([...document.querySelectorAll('#screen button')][0].innerText)");

    // Pixel by pixel, and back into the window.
    const auto isWhole = [&](const std::string& is) {
        browser.waitFor("(video => video.offsetWidth " + is +
                        " video.videoWidth)(document.querySelector('#screen video'))");
    };
    browser.click("#screen button", "100 %");
    isWhole("===");
    browser.click("#screen button", "Fit");
    isWhole("!==");

    // Two monitors, one of them taller than the other.
    runOnHost("xrandr --setmonitor left 624/100x768/100+0+0 screen");
    runOnHost("xrandr --setmonitor '*right' 400/100x600/100+624+0 none");
    page.sees("400x600", 1010 - 624, 10, green);
    browser.waitFor("document.querySelector('#screen select').options.length === 3");
    page.choose("left");
    page.sees("624x768", 10, 750, blue);
    page.choose("All");
    page.sees("1024x768", 1010, 10, green);

    customer::play("pause");
    page.isTold("The customer has paused");
    // Nor does the technician put anything on the screen, such as the rectangle that measures the delay.
    const auto isMeasured = [] {
        return outputOf("import -window root -crop 1x1+40+40 txt:-").find("white") != std::string::npos;
    };
    browser.waitFor("([...document.querySelectorAll('#screen button')][0].onclick(), true)");
    CHECK_FALSE(Installation::waitFor(isMeasured, std::chrono::seconds(2)));
    // What comes meanwhile is not for the technician's eyes, whatever happens.
    patches.paint(500, 300, red);
    page.reload();
    page.isTold("The customer has paused");
    page.choose("left");
    killAndWait(session.client, service);
    CHECK(Installation::waitFor([&] { return session.client.running(mediaProgram).size() == 1; }));
    browser.waitFor("document.querySelector('#screen select').options.length === 3");
    page.isTold("The customer has paused");
    CHECK(browser.waitFor("String(document.querySelector('#screen video').videoWidth)") == "\"0\"");
    customer::play("resume");
    page.sees("624x768", 510, 310, red);
    CHECK(browser.log() == "");

    // A page that goes while it measures leaves nothing there either. It never sees the rectangle, and has
    // all the time in the world.
    browser.waitFor(
        "(OffscreenCanvasRenderingContext2D.prototype.drawImage = performance.now = () => 0, true)");
    browser.click("#screen button", "Delay");
    CHECK(Installation::waitFor(isMeasured));
    browser.open("about:blank");
    CHECK(Installation::waitFor([&] { return !isMeasured(); }));

    for (const std::string tag :
         {"health-rc-starting", "rcs-use-desktop-duplication", "health-media-offer-received",
          "health-data-channel-connected", "health-data-channel-ping", "health-data-channel-pong",
          "healthy-first-frame-sent", "health-media-stream-arrived"}) {
        INFO(tag);
        CHECK(Installation::waitFor([&] {
            const auto events = session.backend.events();
            return std::any_of(events.begin(), events.end(), [&](const auto& event) {
                return event.find('"' + tag + '"') != std::string::npos;
            });
        }));
    }
}

TEST_CASE("Small text is sharp, and gone when a service's computer is locked") {
    const ScreenSession session("1024x768", {}, ScreenSession::Client::Whole);
    const ScreenPage page(session.backend);
    page.browser().waitFor("document.querySelector('#screen video').videoWidth");
    const std::unique_ptr<std::FILE, decltype(&pclose)> text(
        popen("exec setpriv --pdeathsig TERM timeout 300 xterm -geometry 160x55+0+0 -e "
              "'tail -n 50 /usr/share/common-licenses/GPL-3; sleep 300' 2> /dev/null",
              "w"),
        &pclose);
    // An empty screen is sharp at once.
    REQUIRE(Installation::waitFor(
        [] { return !outputOf("xdotool search --onlyvisible --class xterm").empty(); }));
    std::this_thread::sleep_for(std::chrono::seconds(1));
    const auto folder = session.client.machine().folder().string();
    // Of the letters alone: colours are coarser, and the frame around the screen has most of them.
    double decibels = 0;
    CHECK(Installation::waitFor([&] {
        page.savePicture(folder + "/seen.png");
        runOnHost(built("tools/machine") + " picture " + folder + "/shown.png");
        runOnHost("(convert " + folder + "/shown.png " + folder +
                  "/seen.png -crop 480x660+4+24 +repage"
                  " -colorspace Gray -metric PSNR -compare -format '%[distortion]' info: > " +
                  folder + "/distortion)");
        std::ifstream(folder + "/distortion") >> decibels;
        return decibels >= 32;
    }));

    // A service still has a picture then: that of the logon screen.
    session.client.play("lock");
    page.isTold("The computer is locked");
    CHECK(page.browser().waitFor(R"((() => {
        const video = document.querySelector('#screen video');
        const {videoWidth: width, videoHeight: height} = video;
        const canvas = new OffscreenCanvas(width, height).getContext('2d');
        canvas.drawImage(video, 0, 0);
        return width && new Set(new Uint32Array(canvas.getImageData(0, 0, width, height).data.buffer)).size === 1;
    })())") == "true");
    runOnHost("xdotool search --class xterm windowkill");
}

TEST_CASE("Monitors that stand upright or side by side arrive pixel by pixel") {
    const std::string size = GENERATE("1440x2560", "2560x1024");
    const ScreenSession session(size);
    Patches patches;
    patches.paint(0, 0, red);
    ScreenPage(session.backend).sees(size, 10, 10, red);
}

TEST_CASE("The picture comes back, whatever has taken it away") {
    // So often has a restart proved to be no help.
    const ScreenSession session("800x600", R"("RestartedAfterFatalError":"10")");
    Patches patches;
    patches.paint(0, 0, blue);
    const ScreenPage page(session.backend);
    const auto isSeen = [&] { page.sees("800x600", 10, 10, blue); };
    isSeen();

    page.browser().click("button", "Hold");
    page.isTold("The session is on hold");
    page.browser().click("button", "Resume");
    isSeen();
    // A console that offers on hold, as before the first pick-up, has the picture with the technician's return.
    const auto program = session.client.waitForProcess(mediaProgram);
    session.backend.tell("hold 1");
    page.reload();
    page.isTold("The session is on hold");
    session.backend.tell("resume 1");
    isSeen();
    CHECK(session.client.waitForProcess(mediaProgram) == program);

    {
        const ScreenPage colleague(session.backend);
        colleague.browser().waitFor("sessionStorage.technician = 'Sam'");
        colleague.reload();
        colleague.browser().click("button", "Take over");
        colleague.sees("800x600", 10, 10, blue);
        page.browser().waitFor("!document.querySelector('#screen').checkVisibility()");
    }
    page.browser().click("button", "Take over");
    isSeen();
    {
        // Both ask for the picture at once, and only one gets it.
        const ScreenPage twin(session.backend);
        session.backend.tell("hand-over 1 Sam");
        page.browser().waitFor("!document.querySelector('#screen').checkVisibility()");
        twin.browser().waitFor("!document.querySelector('#screen').checkVisibility()");
        session.backend.tell("hand-over 1 Alex");
        const std::string isElsewhere =
            "String(document.querySelector('#screen .reason').innerText.includes('Another window'))";
        CHECK(Installation::waitFor([&] {
            return (page.browser().waitFor(isElsewhere) == "\"true\"") !=
                   (twin.browser().waitFor(isElsewhere) == "\"true\"");
        }));
    }
    page.reload();
    isSeen();

    session.client.play("lock");
    page.isTold("The computer is locked");
    session.client.play("unlock");
    isSeen();

    runOnHost("xrandr --newmode small 25 640 656 752 800 480 490 492 525; xrandr --addmode screen small");
    runOnHost("xrandr --output screen --mode small");
    page.sees("640x480", 10, 10, blue);
    // Without any monitor there is no picture, until one is switched on.
    runOnHost("xrandr --output screen --off 2> /dev/null || true");
    CHECK(session.client.waitForLog(service, "type: InitFailed"));
    runOnHost("xrandr --output screen --mode 800x600");
    isSeen();

    // Away for long enough that the page notices, and not so long that it connects anew.
    const auto stopped = static_cast<pid_t>(session.client.waitForProcess(mediaProgram));
    kill(stopped, SIGSTOP);
    page.isTold("The connection to the screen is lost");
    kill(stopped, SIGCONT);
    isSeen();

    killAndWait(session.client, mediaProgram);
    isSeen();
    // Nor does one stay that hangs.
    const auto hanging = session.client.waitForProcess(mediaProgram);
    kill(static_cast<pid_t>(hanging), SIGSTOP);
    session.client.waitForProcess(mediaProgram, hanging);
    isSeen();
    CHECK(session.client.running(mediaProgram).size() == 1);
    killAndWait(session.client, service);
    isSeen();
    session.backend.tell("cut");
    isSeen();

    // The customer's "no" holds until a later "yes", whatever the technician does.
    session.backend.tell("hold 1");
    session.backend.tell("ask 1 Alex");
    REQUIRE(customer::sees("question RemoteControl"));
    customer::play("decline");
    session.backend.tell("resume 1");
    page.isTold("The customer does not allow it");
    // Longer than the rest from questions.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    const auto askAgain = [&](int questions) {
        session.backend.tell("hold 1");
        session.backend.tell("ask 1 Alex");
        REQUIRE(Installation::waitFor(
            [&] { return count(customer::play("look"), "question RemoteControl Alex") == questions; }));
    };
    askAgain(2);
    customer::play("allow");
    session.backend.tell("resume 1");
    isSeen();

    // So does one that comes only when the technician is there already.
    askAgain(3);
    session.backend.tell("resume 1");
    customer::play("decline");
    page.isTold("The customer does not allow it");

    // And none of them outlives the session.
    kill(static_cast<pid_t>(session.client.waitForProcess(mediaProgram)), SIGSTOP);
    customer::play("close");
    CHECK(Installation::waitFor([&] { return session.client.running(mediaProgram).empty(); }));
}

TEST_CASE("Monitors that are away for some seconds restart nothing, and bring the picture back with them") {
    const ScreenSession session("800x600");
    Patches patches;
    patches.paint(0, 0, blue);
    const ScreenPage page(session.backend);
    page.sees("800x600", 10, 10, blue);
    const auto process = session.client.waitForProcess(service);
    for (const auto news : {green, yellow}) {
        runOnHost("xrandr --output screen --off 2> /dev/null || true");
        page.isTold("Fatal error while changing display");
        std::this_thread::sleep_for(std::chrono::seconds(3));
        runOnHost("xrandr --output screen --mode 800x600");
        const auto start = std::chrono::steady_clock::now();
        // The page keeps the last picture.
        patches.paint(0, 0, news);
        page.sees("800x600", 10, 10, news);
        const std::chrono::duration<double> wait = std::chrono::steady_clock::now() - start;
        CHECK(wait.count() < 5);
    }
    CHECK(session.client.running(service) == std::vector{process});
    CHECK(parameterIn(session.client.folder() / "params.json", "RestartedAfterFatalError").empty());
}

TEST_CASE("The page tells when the window in front is out of the client's reach") {
    const StandIn backend;
    const Installation client;
    const MachineScreen screen("800x600");
    const auto asOrdinaryUser = [&](const std::string& command) {
        const auto folder = client.folder().string();
        return std::system(("cd '" + folder + "' && HOME='" + folder +
                            "' setpriv --clear-groups --regid 65534 --reuid 65534 " + command)
                               .c_str()) == 0;
    };
    runOnHost("chown -R nobody '" + client.machine().folder().string() + "' || true");
    // It takes two users, and a build that both can read.
    if (geteuid() != 0 || !asOrdinaryUser("test -x VeyradeskService.exe")) return;
    trustAuthority();
    backend.tell("open 123456");
    backend.download("/downloadApplet?pin=123456", client.folder() / "params.json");
    REQUIRE(asOrdinaryUser("./VeyradeskService.exe"));
    REQUIRE(Installation::waitFor(
        [&] { return backend.tell("customers").find("arrived") != std::string::npos; }));

    const ScreenPage page(backend);
    page.browser().waitFor("document.querySelector('#screen video').videoWidth");
    const std::string isTold =
        "document.body.innerText.includes('The window in front takes no input from here.')";
    CHECK(page.browser().waitFor("!" + isTold) == "true");
    runOnHost("xterm 2> /dev/null &");
    CHECK(page.browser().waitFor(isTold) == "true");
    REQUIRE(asOrdinaryUser("xterm 2> /dev/null &"));
    CHECK(page.browser().waitFor("!" + isTold) == "true");
}

TEST_CASE("Diagnostics do what they say, and neither they nor garbage end the session") {
    const ScreenSession session("800x600", R"("DrawMouseCursor":"1")");
    Patches patches;
    patches.paint(400, 300, yellow);
    const auto& [backend, client] = std::tie(session.backend, session.client);
    for (const auto* const offer : {"no JSON", R"({\"type\": \"offer\", \"data\": \"no SDP\"})"}) {
        backend.tell("say 1 MediaMessage {\"message\": \"" + std::string(offer) + "\"}");
    }
    const ScreenPage page(backend);
    const auto isSeen = [&] { page.sees("800x600", 416, 316, yellow); };
    isSeen();

    // The pointer is in the picture, also while only the pointer moves.
    runOnHost("xdotool mousemove 100 100; xdotool mousemove_relative 312 208");
    page.sees("800x600", 416, 316, 0, 90);
    runOnHost("xdotool mousemove_relative 100 100");
    isSeen();

    // No Base64, no message, one without its table, and one that is far too long.
    page.browser().waitFor(R"((import('/page/screen.js').then(({media}) => {
        for (const text of ['§', '', 'AAAA', btoa('cut off'), 'DAAAAAgACAAAAAcACAAAAAAAAAY=', 'A'.repeat(200000)])
            media.channel.send(text);
    }), true))");

    const auto diagnose = [&](const std::string& command) { backend.tell("chat 1 /diag " + command); };
    diagnose("set_log_level 0");
    diagnose("set_video_bandwidth_estimate 100 9000");
    CHECK(client.waitForLog(service, "Set video bandwidth estimate in Kbps. Min: 100 Max: 9000"));
    diagnose("set_video_max_quantization 30");
    CHECK(client.waitForLog(service, "Set video max quantization. Max: 30"));
    diagnose("set_jingle_log_level 1");
    page.reload();
    CHECK(client.waitForLog(service, "(peer_connection.cc"));
    isSeen();

    for (const auto& [command, next] :
         {std::pair("media_fatal_error", red), std::pair("sim_crash_rc", yellow)}) {
        INFO(command);
        const auto process = client.waitForProcess(service);
        diagnose(command);
        client.waitForProcess(service, process);
        // The page keeps the last picture until it gets another.
        patches.paint(400, 300, next);
        page.sees("800x600", 416, 316, next);
    }
}
