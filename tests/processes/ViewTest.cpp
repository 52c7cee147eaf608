// A technician who sees the customer's screen: real processes, a real X server, a real browser.

#include <catch2/catch.hpp>
#include <csignal>
#include <cstdlib>
#include <deque>

#include "remote-control/Whiteboard.h"
#include "support/Browser.h"
#include "support/Customer.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"

namespace {

constexpr auto service = "VeyradeskService.exe";
constexpr auto mediaProgram = "ZizovIzovevIdi.exe";

void run(const std::string& command) {
    INFO(command);
    REQUIRE(std::system((command + " > /dev/null").c_str()) == 0);
}

// Colours on the customer's screen, above everything else.
class Patches {
public:
    void paint(int x, int y, int colour) {
        auto& board = _boards.emplace_back();
        REQUIRE(board.init());
        REQUIRE(board.setBoardSize(x, y, side, side));
        REQUIRE(board.show());
        REQUIRE(board.drawRectangle(0, 0, side, side, colour >> 16, colour >> 8, colour));
    }
    void clear() { _boards.clear(); }

    static constexpr int side = 32;

private:
    std::deque<rc::Whiteboard> _boards;
};

// The page of a technician who helps.
class Technician {
public:
    explicit Technician(const StandIn& backend) { _browser.open(backend.pageUrl()); }

    // Waits until the picture has that size and, within what a codec does to it, that colour at a place.
    void sees(const std::string& size, int x, int y, int colour, int tolerance = 12) const {
        const auto place =
            std::to_string(x + Patches::side / 2) + ", " + std::to_string(y + Patches::side / 2);
        const auto rgb = std::to_string(colour >> 16) + ", " + std::to_string(colour >> 8 & 0xFF) + ", " +
                         std::to_string(colour & 0xFF);
        _browser.waitFor(R"((() => {
            const video = document.querySelector('#screen video');
            if (!video.checkVisibility({visibilityProperty: true})) return false;
            const pixel = new OffscreenCanvas(1, 1).getContext('2d');
            pixel.drawImage(video, )" +
                         place + R"(, 1, 1, 0, 0, 1, 1);
            const seen = pixel.getImageData(0, 0, 1, 1).data;
            return `${video.videoWidth}x${video.videoHeight}` === ')" +
                         size + "' && [" + rgb + "].every((value, i) => Math.abs(value - seen[i]) < " +
                         std::to_string(tolerance) + "); })()");
    }
    void isTold(const std::string& reason) const {
        _browser.waitFor(
            "document.querySelector('#screen .reason').innerText.includes(\"" + reason +
            "\") && !document.querySelector('#screen video').checkVisibility({visibilityProperty: true})");
    }
    const Browser& browser() const { return _browser; }

private:
    const Browser _browser{1500, 1000};
};

class SupportSession {
public:
    SupportSession() {
        trustAuthority();
        backend.tell("open 123456");
        run("curl -sk '" + backend.url() + "/downloadApplet?pin=123456' -o '" +
            (client.folder() / "params.json").string() + "'");
    }
    void start() const {
        REQUIRE(client.waitForExit(client.start(service)) == 0u);
        REQUIRE(Installation::waitFor(
            [&] { return backend.tell("customers").find("arrived") != std::string::npos; }));
    }

    const StandIn backend;
    const Installation client;
};

constexpr int red = 0xC83232, green = 0x32A050, blue = 0x3250C8, yellow = 0xE0C040;

} // namespace

TEST_CASE("A technician sees the customer's screen, each monitor of it, for as long as the customer likes") {
    const SupportSession session;
    const MachineScreen screen("1024x768");
    session.start();
    Patches patches;
    patches.paint(0, 0, red);
    patches.paint(992, 0, green);
    patches.paint(0, 736, blue);
    patches.paint(992, 736, yellow);

    const Technician technician(session.backend);
    const auto& browser = technician.browser();
    browser.click("button", "Pick up");
    technician.sees("1024x768", 0, 0, red);
    technician.sees("1024x768", 992, 0, green);
    technician.sees("1024x768", 0, 736, blue);
    technician.sees("1024x768", 992, 736, yellow);
    browser.click("button", "Delay");
    browser.waitFor("/^\\d+ ms$/.test([...document.querySelectorAll('#screen button')][0].innerText)");

    // Two monitors, one of them taller than the other.
    run("xrandr --setmonitor left 624/100x768/100+0+0 screen; xrandr --setmonitor '*right' "
        "400/100x600/100+624+0 none");
    technician.sees("400x600", 992 - 624, 0, green);
    browser.waitFor("document.querySelector('#screen select').options.length === 3");
    const auto choose = [&](const std::string& monitor) {
        browser.waitFor(
            "(() => { const list = document.querySelector('#screen select');"
            "list.value = [...list.options].find(option => option.text.startsWith('" +
            monitor + "')).value; list.onchange(); return true; })()");
    };
    choose("left");
    technician.sees("624x768", 0, 736, blue);
    choose("All");
    technician.sees("1024x768", 992, 0, green);

    customer::play("pause");
    technician.isTold("The customer has paused");
    // What comes meanwhile is not for the technician's eyes, whatever happens.
    patches.paint(500, 300, red);
    browser.open("about:blank");
    browser.open(session.backend.pageUrl());
    technician.isTold("The customer has paused");
    choose("left");
    const auto process = session.client.waitForProcess(service);
    kill(static_cast<pid_t>(process), SIGKILL);
    session.client.waitForProcess(service, process);
    CHECK(Installation::waitFor([&] { return session.client.running(mediaProgram).size() == 1; }));
    browser.waitFor("document.querySelector('#screen select').options.length === 3");
    technician.isTold("The customer has paused");
    CHECK(browser.waitFor("String(document.querySelector('#screen video').videoWidth)") == "\"0\"");
    customer::play("resume");
    technician.sees("624x768", 500, 300, red);
    CHECK(browser.log() == "");
}

TEST_CASE("The picture comes back, whatever has taken it away") {
    const SupportSession session;
    const MachineScreen screen("800x600");
    session.start();
    Patches patches;
    patches.paint(0, 0, blue);
    const Technician technician(session.backend);
    const auto& browser = technician.browser();
    browser.click("button", "Pick up");
    const auto isSeen = [&] { technician.sees("800x600", 0, 0, blue); };
    isSeen();

    browser.click("button", "Hold");
    technician.isTold("The session is on hold");
    browser.click("button", "Resume");
    isSeen();

    session.client.play("lock");
    technician.isTold("The computer is locked");
    session.client.play("unlock");
    isSeen();

    for (const auto* const program : {mediaProgram, service}) {
        INFO(program);
        const auto process = session.client.waitForProcess(program);
        kill(static_cast<pid_t>(process), SIGKILL);
        session.client.waitForProcess(program, process);
        isSeen();
    }

    session.backend.tell("cut");
    browser.waitFor("document.body.innerText.includes('Cut the links')");
    isSeen();
}

TEST_CASE("Diagnostics do what they say, and neither they nor garbage end the session") {
    const SupportSession session;
    const MachineScreen screen("800x600");
    run("sed -i 's/^{/{\"DrawMouseCursor\":\"1\",/' '" + (session.client.folder() / "params.json").string() +
        "'");
    session.start();
    Patches patches;
    patches.paint(400, 300, yellow);
    const Technician technician(session.backend);
    const auto& browser = technician.browser();
    const auto& client = session.client;

    // Nobody has picked up: an offer gets an answer, and no picture.
    for (const auto* const offer :
         {"no JSON", "{\\\"type\\\": \\\"offer\\\", \\\"data\\\": \\\"no SDP\\\"}"}) {
        session.backend.tell("say 1 MediaMessage {\"message\": \"" + std::string(offer) + "\"}");
    }
    browser.click("button", "Pick up");
    const auto isSeen = [&] { technician.sees("800x600", 400, 300, yellow); };
    isSeen();

    // The pointer is in the picture, also while only the pointer moves.
    run("xdotool mousemove 100 100; xdotool mousemove_relative 312 208");
    technician.sees("800x600", 400, 300, 0, 90);
    run("xdotool mousemove_relative 100 100");
    isSeen();

    const auto diagnose = [&](const std::string& command, const std::string& result) {
        INFO(command);
        session.backend.tell("chat 1 /diag " + command);
        CHECK(client.waitForLog(service, result));
    };
    session.backend.tell("chat 1 /diag set_log_level 0");
    diagnose("set_video_bandwidth_estimate 100 9000",
             "Set video bandwidth estimate in Kbps. Min: 100 Max: 9000");
    diagnose("set_video_max_quantization 30", "Set video max quantization. Max: 30");
    session.backend.tell("chat 1 /diag set_jingle_log_level 1");
    browser.open(session.backend.pageUrl());
    CHECK(client.waitForLog(service, "(peer_connection.cc"));
    isSeen();

    for (const auto* const command : {"media_fatal_error", "sim_screen_capture_error", "sim_crash_rc"}) {
        INFO(command);
        const auto process = client.waitForProcess(service);
        session.backend.tell(std::string("chat 1 /diag ") + command);
        client.waitForProcess(service, process);
        isSeen();
    }
}
