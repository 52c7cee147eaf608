// A technician who sees the customer's screen although the first road to its pictures can't be used: real
// processes, real X servers, a real browser.

#include <catch2/catch.hpp>
#include <filesystem>

#include "support/Customer.h"
#include "support/Painting.h"
#include "support/ScreenSession.h"

namespace {

constexpr auto service = "VeyradeskService.exe";
constexpr auto withoutDuplication = R"("UseDesktopDuplication":"0")";

// Compares only the beginning of the output, as more follows the place. The blank after the y
// value keeps 38 from matching 384.
bool isPointerAt(int x, int y) {
    const auto place = "x:" + std::to_string(x) + " y:" + std::to_string(y) + " ";
    return Installation::waitFor([&] { return outputOf("xdotool getmouselocation").rfind(place, 0) == 0; },
                                 std::chrono::seconds(10));
}

// To the middle of what the page shows.
void pointAtMiddle(const ScreenPage& page) {
    // The import finishes later, but the comma makes the whole expression true at once. So this
    // returns before the event has arrived, and whoever calls it has to wait for the pointer. The
    // position counts from the middle of the picture, which is why 0, 0 is the middle.
    page.browser().waitFor(R"((import('/page/screen.js').then(({media}) =>
        media.say('MouseEvent', {action: 0, position: {x: 0, y: 0}})), true))");
}

} // namespace

TEST_CASE("A second road to the picture takes over when the first one breaks") {
    const ScreenSession session("1024x768");
    // The two roads number these monitors differently.
    runOnHost("xrandr --setmonitor left 624/100x768/100+0+0 screen");
    runOnHost("xrandr --setmonitor middle 200/100x768/100+624+0 none");
    runOnHost("xrandr --setmonitor '*right' 200/100x768/100+824+0 none");
    const Painting painting(1024, 768);
    const ScreenPage page(session.backend);
    // Three monitors, and the entry for all of them together.
    page.browser().waitFor("document.querySelector('#screen select').options.length === 4");
    page.choose("left");
    // The place lies 16 pixels in from the left and from the bottom: 768 - 16 = 752.
    page.sees("624x768", 16, 752, Painting::lowerLeft);

    session.backend.tell("chat 1 /diag sim_screen_capture_error");
    // The picture looks the same on both roads, so only the log shows that the change has taken
    // place.
    REQUIRE(session.client.waitForLog(service, "Use ScreenServer"));
    // Nobody chooses again: the monitor chosen on the first road must still be the one shown.
    page.sees("624x768", 16, 752, Painting::lowerLeft);
    pointAtMiddle(page);
    // Half of 624 and half of 768, as the left monitor begins at 0.
    CHECK(isPointerAt(312, 384));
    page.choose("right");
    page.sees("200x768", 184, 752, Painting::lowerRight);
    pointAtMiddle(page);
    // The right monitor begins at 824 and is 200 wide, so its middle is at 824 + 100 = 924. A
    // mix-up of the monitors would put the pointer elsewhere.
    CHECK(isPointerAt(924, 384));
}

TEST_CASE("The second road can do all that the first one can") {
    const ScreenSession session("1024x768", std::string(withoutDuplication) + R"(,"DrawMouseCursor":"1")");
    const Painting painting(1024, 768);
    const ScreenPage page(session.backend);
    const auto& browser = page.browser();
    painting.isSeenOn(page);
    CHECK(session.client.waitForLog(service, "Use ScreenServer"));
    // The pointer is in the picture, and leaves no trail.
    runOnHost("xdotool mousemove 1004 8");
    // The pointer was put at 1004, 8, so this place, 4 to the right and 8 down, lies under its
    // arrow.
    page.sees("1024x768", 1008, 16, 0, 90);
    runOnHost("xdotool mousemove 500 400");
    painting.isSeenOn(page);

    runOnHost("xrandr --setmonitor left 624/100x768/100+0+0 screen");
    // Only 600 high, so below it a corner from 624 across and 600 down belongs to no monitor. The
    // last look at "All" relies on that.
    runOnHost("xrandr --setmonitor '*right' 400/100x600/100+624+0 none");
    // Nothing has been chosen yet: the page shows the primary monitor.
    page.sees("400x600", 384, 16, Painting::upperRight);
    browser.waitFor("document.querySelector('#screen select').options.length === 3");
    page.choose("left");
    page.sees("624x768", 16, 752, Painting::lowerLeft);
    page.choose("All");
    page.sees("1024x768", 1008, 16, Painting::upperRight);
    page.sees("1024x768", 16, 752, Painting::lowerLeft);
    // No monitor shows this corner.
    page.sees("1024x768", 1008, 752, 0);

    customer::play("pause");
    page.isTold("The customer has paused");
    // Neither a new connection nor another monitor ends the pause.
    page.reload();
    page.isTold("The customer has paused");
    page.choose("left");
    browser.waitFor("document.querySelector('#screen select').options.length === 3");
    // As a text, "0" counts as true in JavaScript, where the number 0 would not. It comes back
    // with its quotes, and a width of 0 means that no picture has arrived.
    CHECK(browser.waitFor("String(document.querySelector('#screen video').videoWidth)") == "\"0\"");
    customer::play("resume");
    // The monitor chosen during the pause is the one that appears after it.
    page.sees("624x768", 16, 752, Painting::lowerLeft);

    session.client.play("lock");
    page.isTold("The computer is locked");
    session.client.play("unlock");
    page.sees("624x768", 16, 752, Painting::lowerLeft);

    // With its monitor gone and the screen smaller, the page has to find the new picture without
    // being told.
    runOnHost("xrandr --delmonitor left; xrandr --delmonitor right");
    runOnHost("xrandr --newmode small 25 640 656 752 800 480 490 492 525; xrandr --addmode screen small");
    runOnHost("xrandr --output screen --mode small");
    page.sees("640x480", 16, 16, Painting::upperLeft);
    CHECK(browser.log() == "");
}

TEST_CASE("The picture comes also from a screen that tells of no changes, or that has few colours") {
    for (const std::string screen : {"800x600 --without DAMAGE", "800x600x16"}) {
        INFO(screen);
        const ScreenSession session(screen);
        const Painting painting(800, 600);
        const ScreenPage page(session.backend);
        painting.isSeenOn(page);
        CHECK(session.client.waitForLog(service, "Use ScreenServer"));
    }
}

TEST_CASE("Where no road leads to the picture, the log tells why, and the session goes on") {
    // Sends a line and waits for it on the customer's side, so it tests the session and not the
    // picture.
    const auto canChat = [](const ScreenSession& session) {
        session.backend.tell("chat 1 Still there?");
        return customer::sees("Still there?");
    };
    {
        // In a block of its own, so that this session and its screen are gone before the next one
        // starts.
        const ScreenSession session("800x600x8");
        const ScreenPage page(session.backend);
        CHECK(session.client.waitForLog(service, "Unsupported Color Depth. Supported: 16 bit or 32 bit!"));
        CHECK(canChat(session));
    }
    const ScreenSession session("800x600", withoutDuplication);
    const auto& client = session.client;
    const Painting painting(800, 600);
    const ScreenPage page(session.backend);
    painting.isSeenOn(page);
    // In the library's own words, as the program's log has them.
    for (const auto* const line :
         {"ScrSrv -  - Operating system: Windows 10 Pro.", "Display device: ", "System DPI: 96",
          "(0)(primary) Monitor resolution: (0,0,800,600), BitsPerPixel: 32"}) {
        INFO(line);
        CHECK(client.waitForLog(service, line));
    }

    // The program is moved away while the session runs. The change of monitors below makes the
    // client set up its capture anew, which then fails for want of this file.
    const auto companion = client.folder() / "QDMSupportM64.exe", elsewhere = client.folder() / "elsewhere";
    std::filesystem::rename(companion, elsewhere);
    runOnHost("xrandr --setmonitor left 400/100x600/100+0+0 screen");
    runOnHost("xrandr --setmonitor '*right' 400/100x600/100+400+0 none");
    CHECK(client.waitForLog(service, companion.string() + " is missing!"));
    CHECK(client.waitForLog(service, "Unable to initialize screen capturer!"));
    CHECK(canChat(session));
    std::filesystem::rename(elsewhere, companion);
    // Nobody restarts or chooses anything once the file is back: the client must have gone on
    // trying. The primary monitor is 400 by 600, hence 384 and 584.
    page.sees("400x600", 384, 584, Painting::lowerRight);
}
