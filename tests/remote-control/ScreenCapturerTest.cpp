// The capturer on a real X server, with a sink in place of the media library.
#include "remote-control/ScreenCapturerDeskDup.h"

#include <sys/socket.h>

#include <algorithm>
#include <catch2/catch.hpp>
#include <csignal>
#include <cstdlib>
#include <thread>

#include "common/params/JsonFileParams.h"
#include "platform/desktop/Screen.h"
#include "platform/machine/SessionChanges.h"
#include "platform/media/Frame.h"
#include "platform/state/Settings.h"
#include "platform/system/Identity.h"
#include "remote-control/ScreenCapturer.h"
#include "remote-control/ScreenCapturerFactory.h"
#include "remote-control/Whiteboard.h"
#include "support/HostPrograms.h"
#include "support/Inbox.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/TestMachine.h"

using rc::IScreenCapturer;
using rc::ScreenCapturerDeskDup;
using ResultCode = IScreenCapturer::ResultCode;
using namespace std::chrono_literals;

namespace {

// A received picture: its size, and the pixels that a test checks.
struct Picture {
    int width;
    int height;
    std::vector<std::uint32_t> pixels;

    // Pixels lie row by row: in a picture 800 wide, (700, 500) is number 500 * 800 + 700 = 400700.
    // The mask drops the top byte, so the result compares with 0xRRGGBB. The place is not checked
    // here, so callers must stay inside the picture.
    std::uint32_t at(int x, int y) const {
        return pixels[static_cast<std::size_t>(y * width + x)] & 0xFFFFFF;
    }
};

class Sink final : public qdmmedialib::IVideoFrameSink {
public:
    // The sink takes over the frame and deletes it on return, so the pixels are copied first. The
    // cast relies on the capturer handing over this frame class, with four bytes for a pixel and
    // no gap between the rows.
    void push(qdmmedialib::IVideoFrame* frame) override {
        const std::unique_ptr<platform::media::Frame> owned(static_cast<platform::media::Frame*>(frame));
        const auto* const pixels = static_cast<const std::uint32_t*>(owned->pixels().address());
        pictures.put({owned->width, owned->height, {pixels, pixels + owned->width * owned->height}});
    }

    // Older pictures may arrive first.
    bool shows(int x, int y, std::uint32_t colour) const {
        // The size is compared before the pixel is read, because pictures of several sizes can
        // come when another monitor is selected, and at() would read past the end of a smaller
        // one.
        return pictures.waitForMatch([&](const Picture& picture) {
            return x < picture.width && y < picture.height && picture.at(x, y) == colour;
        });
    }

    Inbox<Picture> pictures;
};

// Keeps only the latest picture, for tests with many pictures.
class LatestPicture final : public qdmmedialib::IVideoFrameSink {
public:
    // Owns the frame in the same way as Sink, but overwrites the former picture instead of
    // collecting them.
    void push(qdmmedialib::IVideoFrame* frame) override {
        const std::unique_ptr<platform::media::Frame> owned(static_cast<platform::media::Frame*>(frame));
        const auto* const pixels = static_cast<const std::uint32_t*>(owned->pixels().address());
        const std::lock_guard lock(_mutex);
        _pixels.assign(pixels, pixels + owned->width * owned->height);
        // With the top byte cleared here, whole pictures can be compared with ==, even when they
        // come from different capturers.
        for (auto& pixel : _pixels) pixel &= 0xFFFFFF;
    }
    // Returns a copy made under the lock, so a push during a comparison cannot change it. It is
    // empty until the first picture has come.
    std::vector<std::uint32_t> get() const {
        const std::lock_guard lock(_mutex);
        return _pixels;
    }

private:
    mutable std::mutex _mutex;
    std::vector<std::uint32_t> _pixels;
};

// Both callbacks write into one inbox, so a test can compare the kind, the number and the order of
// the events at once.
class Observer final : public rc::IDisplayObserver {
public:
    void onDisplayChanged() override { events.put("changed"); }
    void reinitScreenCapture() override { events.put("broken"); }

    Inbox<std::string> events;
};

void run(const std::string& command) {
    INFO(command);
    // For a command that ends in &, the redirection stands alone after it, and the status says
    // only that the shell could start the program. Its window may come later, so tests have to
    // wait for it.
    REQUIRE(std::system((command + " > /dev/null").c_str()) == 0);
}

// Covers an area of the screen with a colour.
class Patch {
public:
    // The area lasts as long as the object: when the board is destroyed, what lies beneath shows
    // again. Tests use blocks to end it at a certain point.
    Patch(int x, int y, int width, int height, int colour) {
        REQUIRE(_board.init());
        CHECK(_board.setBoardSize(x, y, width, height));
        CHECK(_board.show());
        // The low byte of each shifted value is the one meant: for 0x204060 these are 0x20, 0x40
        // and 0x60.
        CHECK(_board.drawRectangle(0, 0, width, height, colour >> 16, colour >> 8, colour));
    }

private:
    rc::Whiteboard _board;
};

// Looks once and does not wait, so the window must already be there. The name has the form
// instance.Class, such as xterm.XTerm.
HWND findWindow(const std::wstring& className) {
    std::pair<const std::wstring&, HWND> search(className, nullptr);
    // A callback for EnumWindows cannot capture, so the wanted name and the result travel through
    // its parameter. Returning false at the first match ends the search; success is therefore
    // judged by the handle and not by what EnumWindows returns.
    EnumWindows(
        [](HWND window, LPARAM parameter) -> BOOL {
            auto& [wanted, found] = *reinterpret_cast<decltype(search)*>(parameter);
            wchar_t name[64]{};
            GetClassNameW(window, name, 64);
            if (name == wanted) found = window;
            return !found;
        },
        reinterpret_cast<LPARAM>(&search));
    REQUIRE(search.second);
    return search.second;
}

} // namespace

TEST_CASE("The capturer shows a still screen once, then its changes, and nothing without a viewer") {
    const TestMachine machine;
    const MachineScreen screen("800x600");
    Observer observer;
    Sink sink;
    ScreenCapturerDeskDup capturer(false, 30);
    REQUIRE(capturer.init() == ResultCode::Success);
    capturer.setDelegate(&observer);
    // -1 asks for no particular monitor and ends at number 0. The list has two entries for one
    // monitor, since the last one stands for all monitors together.
    CHECK(capturer.selectMonitor(-1));
    CHECK(capturer.getSelectedMonitorId() == 0);
    CHECK(capturer.getMonitorList().monitors.size() == 2);

    capturer.startCapturing();
    capturer.OnVideoFrameSinkChange(&sink);
    REQUIRE(sink.pictures.waitFor(1).size() == 1);
    const auto first = sink.pictures.values().front();
    CHECK(first.width == 800);
    CHECK(first.height == 600);

    // On a still screen, no more pictures arrive until a new viewer comes.
    const auto before = sink.pictures.waitFor(100, 700ms).size();
    // The wait for 100 pictures is not meant to succeed; it gives late ones 700 ms to arrive.
    // After that the count must stay the same for another 1200 ms.
    CHECK(sink.pictures.waitFor(before + 1, 1200ms).size() == before);
    // Setting the same sink again counts as a new viewer, and it gets exactly one picture of the
    // unchanged screen.
    capturer.OnVideoFrameSinkChange(&sink);
    CHECK(sink.pictures.waitFor(before + 1).size() == before + 1);

    {
        // The patch covers 700 to 719 and 500 to 519, so the two checks look at its first and its
        // last pixel. It disappears at the end of the block.
        const Patch patch(700, 500, 20, 20, 0x204060);
        CHECK(sink.shows(700, 500, 0x204060));
        CHECK(sink.shows(719, 519, 0x204060));
    }
    CHECK(sink.pictures.waitForMatch([&](const auto& picture) { return picture.pixels == first.pixels; }));

    capturer.pauseCapturing();
    // A picture already on its way may still come after the pause, so the count is taken only when
    // things have settled.
    const auto atPause = sink.pictures.waitFor(1000, 700ms).size();
    const Patch unseen(0, 0, 20, 20, 0xA01010);
    CHECK(sink.pictures.waitFor(atPause + 1, 700ms).size() == atPause);
    CHECK(observer.events.values().empty());
    // When capturing stops working, this is reported after some seconds.
    capturer.startCapturing();
    capturer.simulateError();
    CHECK(observer.events.waitFor(1) == std::vector<std::string>{"broken"});
}

TEST_CASE("A system older than Windows 8 takes the second road to the picture at once") {
    // The whole test runs once for each row, with a new machine and screen. Version 6.2 is Windows
    // 8, the first one that must not get the second road.
    const auto [version, isSecond] =
        GENERATE(table<const char*, bool>({{"6.1.7601", true}, {"6.2.9200", false}, {"10.0.19045", false}}));
    INFO(version);
    const TestMachine machine;
    const MachineScreen screen("400x300");
    // The version has to be set before the factory is called, because the factory makes its choice
    // while it creates the capturer.
    REQUIRE(platform::setSetting("system-version", version));
    common::JsonFileParams params((machine.folder() / "params.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite);
    const auto capturer = rc::ScreenCapturerFactory::create(
        params, [](ResultCode) {}, false);
    REQUIRE(capturer);
    CHECK((dynamic_cast<rc::ScreenCapturer*>(capturer.get()) != nullptr) == isSecond);
}

TEST_CASE("What the screen has shown during a pause is never to be seen") {
    const TestMachine machine;
    const MachineScreen screen("400x300");
    Sink sink;
    ScreenCapturerDeskDup capturer(false, 30);
    REQUIRE(capturer.init() == ResultCode::Success);
    capturer.selectMonitor(0);
    capturer.startCapturing();
    capturer.OnVideoFrameSinkChange(&sink);
    REQUIRE(!sink.pictures.waitFor(1).empty());

    // The viewer leaves before the pause, and the count is taken after both, so that a picture
    // sent after the restart can be told from the earlier ones.
    capturer.OnVideoFrameSinkChange(nullptr);
    capturer.pauseCapturing();
    const auto before = sink.pictures.values().size();
    constexpr std::uint32_t secret = 0xA01010;
    // Asks the X server itself, without the capturer, for the pixel in the middle of the screen.
    // 0xA01010 is 160, 16, 16 in decimal.
    const auto isOnScreen = [] {
        return outputOf("import -window root -crop 1x1+200+150 txt:-").find("srgb(160,16,16)") !=
               std::string::npos;
    };
    {
        const Patch patch(0, 0, 400, 300, secret);
        CHECK(Installation::waitFor(isOnScreen));
        // The colour stays long enough for a capturer that secretly kept working to pick it up.
        std::this_thread::sleep_for(600ms);
    }
    // Capturing may start again only when the colour has really gone; otherwise a correct picture
    // of the present screen would show it.
    CHECK(Installation::waitFor([&] { return !isOnScreen(); }));
    capturer.startCapturing();
    capturer.OnVideoFrameSinkChange(&sink);
    CHECK(sink.pictures.waitFor(before + 1).size() > before);
    // One picture more is awaited for a short time, since a stale one might be followed or
    // preceded by a good one. The check covers what the sink has received from the start.
    for (const auto& picture : sink.pictures.waitFor(before + 2, 300ms))
        CHECK(picture.at(200, 150) != secret);
}

TEST_CASE("A screen that is slow to answer is captured all the same") {
    const TestMachine machine;
    const MachineScreen screen("400x300");
    // This connection is made while the server still answers; its socket then tells the process
    // number of the server.
    const platform::Screen client;
    ucred server{};
    socklen_t size = sizeof server;
    REQUIRE(getsockopt(xcb_get_file_descriptor(client.connection()), SOL_SOCKET, SO_PEERCRED, &server,
                       &size) == 0);
    // kill() with 0 would stop the test's own process group, so the number is checked before it is
    // used.
    REQUIRE(server.pid > 1);
    REQUIRE(kill(server.pid, SIGSTOP) == 0);
    // init() blocks this thread while the server is stopped, so another thread has to wake the
    // server after 800 ms.
    std::thread busy([&server] {
        std::this_thread::sleep_for(800ms);
        kill(server.pid, SIGCONT);
    });
    ScreenCapturerDeskDup capturer(false, 30);
    // CHECK goes on after a failure, so join() is reached. A REQUIRE would leave the test with the
    // thread still running, which ends the whole program.
    CHECK(capturer.init() == ResultCode::Success);
    busy.join();
}

TEST_CASE("Monitors are shown one by one or together, each change at its place") {
    const TestMachine machine;
    const MachineScreen screen("800x600");
    // The left monitor covers 0 to 299 over the full height, the right one 300 to 799 from row 200
    // down. The corner above the right one belongs to neither. The star makes a monitor the
    // primary one and is quoted to keep the shell from expanding it.
    run("xrandr --setmonitor left 300/100x600/100+0+0 screen");
    run("xrandr --setmonitor '*right' 500/100x400/100+300+200 none");
    // The colour also covers the corner without a monitor, so black there can come only from the
    // capturer.
    const Patch patch(0, 0, 800, 600, 0x204060);
    Observer observer;
    Sink sink;
    auto capturer = std::make_unique<ScreenCapturerDeskDup>(false, 30);
    REQUIRE(capturer->init() == ResultCode::Success);
    capturer->setDelegate(&observer);

    const auto list = capturer->getMonitorList().monitors;
    REQUIRE(list.size() == 3);
    // The primary monitor comes first although it was added last, and the entry for all monitors
    // comes at the end. Its id, 2, follows those of the two monitors.
    CHECK(list[0].name == "right");
    CHECK(list[0].isPrimary);
    CHECK(list[1].name == "left");
    CHECK(list[2].isAllMonitors);
    CHECK(list[2].id == 2);
    CHECK(list[2].rect.right == 800);

    capturer->selectMonitor(-1);
    CHECK(capturer->getSelectedMonitorId() == list[0].id);
    capturer->startCapturing();
    capturer->OnVideoFrameSinkChange(&sink);
    // Width 500 proves that -1 has chosen the primary monitor on the right, not the one at the
    // origin.
    CHECK(sink.pictures.waitFor(1).at(0).width == 500);

    // An unknown number is refused.
    CHECK_FALSE(capturer->selectMonitor(7));
    CHECK(capturer->selectMonitor(2));
    // The shared area is given as one rectangle for each monitor, not as the box of 800 x 600
    // around them, which would include the empty corner.
    CHECK(capturer->getScreenSharingRects().size() == 2);
    // Areas without a monitor are black.
    CHECK(sink.pictures.waitForMatch([](const Picture& picture) {
        return picture.width == 800 && picture.height == 600 && picture.at(10, 10) == 0x204060 &&
               picture.at(700, 500) == 0x204060 && picture.at(700, 10) == 0;
    }));

    // While the computer is locked, nothing can be captured.
    const auto session = platform::processIdentity().session;
    REQUIRE(platform::lockSession(session));
    CHECK(observer.events.waitFor(1) == std::vector<std::string>{"changed"});
    capturer = std::make_unique<ScreenCapturerDeskDup>(false, 30);
    CHECK(capturer->init() == ResultCode::DuplicationAccessDenied);
    // The next capturer could not be initialised while the session is locked.
    REQUIRE(platform::unlockSession(session));

    // The capturer also ends when a monitor is added or removed.
    capturer = std::make_unique<ScreenCapturerDeskDup>(false, 30);
    REQUIRE(capturer->init() == ResultCode::Success);
    capturer->setDelegate(&observer);
    capturer->selectMonitor(0);
    capturer->startCapturing();
    capturer->OnVideoFrameSinkChange(&sink);
    run("xrandr --delmonitor right");
    // The same observer has served both capturers, so its list still begins with the event from
    // the lock.
    CHECK(observer.events.waitFor(2) == std::vector<std::string>{"changed", "changed"});
}

TEST_CASE("A hidden window is black in every picture, wherever it goes") {
    const TestMachine machine;
    const MachineScreen screen("400x300");
    run("xterm -bg '#A01010' -geometry 20x5+20+20 2> /dev/null &");
    Sink sink;
    rc::ScreenCapturer capturer(false, 30);
    REQUIRE(capturer.init() == ResultCode::Success);
    capturer.startCapturing();
    capturer.OnVideoFrameSinkChange(&sink);
    constexpr std::uint32_t secret = 0xA01010;
    CHECK(sink.shows(120, 70, secret));

    // The terminal has been seen in a picture by now, so its window can be found.
    capturer.setFilteredWindows({findWindow(L"xterm.XTerm")});
    // Pictures are counted from the moment the window is hidden. The check near the end allows
    // none of the later ones to show its colour, not even those taken in the middle of a move.
    const auto before = sink.pictures.values().size();
    CHECK(sink.shows(120, 70, 0));
    // The window goes from x = 20 to 20 + 8 * 19 = 172 in small steps, to catch a picture in which
    // the hidden area lags behind the window.
    for (int i = 0; i < 20; ++i)
        run("xdotool search --class xterm windowmove " + std::to_string(20 + 8 * i) + " 100");
    // The window is black at its new place, and the desktop is back at the old one.
    CHECK(sink.pictures.waitForMatch(
        [](const Picture& picture) { return picture.at(240, 150) == 0 && picture.at(30, 70) != 0; }));
    // A window on top of the hidden one is visible.
    run("xterm -name other -class Other -bg '#10A010' -geometry 20x5+240+100 2> /dev/null &");
    CHECK(sink.pictures.waitForMatch([](const Picture& picture) {
        return picture.at(270, 150) == 0x10A010 && picture.at(200, 150) == 0;
    }));
    run("xdotool search --class xterm windowraise");
    // When raised, the hidden window covers the other one in black; what lies behind it is not
    // shown in its stead.
    CHECK(sink.shows(270, 150, 0));
    // After the pause, the copy taken next holds the pictures of the whole time in which the
    // window was hidden.
    capturer.pauseCapturing();
    const auto pictures = sink.pictures.values();
    CHECK(std::none_of(pictures.begin() + static_cast<std::ptrdiff_t>(before), pictures.end(),
                       [](const auto& picture) {
                           return std::any_of(picture.pixels.begin(), picture.pixels.end(),
                                              [](auto pixel) { return (pixel & 0xFFFFFF) == secret; });
                       }));
    // An empty list ends the hiding, and the colour is seen again in the same window.
    capturer.setFilteredWindows({});
    capturer.startCapturing();
    CHECK(sink.shows(240, 150, secret));
}

TEST_CASE("A window that is hidden from now on is gone at once, though nothing changes on the screen") {
    const TestMachine machine;
    const MachineScreen screen("400x300");
    run("xterm -name one -bg '#A01010' -geometry 10x5+20+20 2> /dev/null &");
    run("xterm -name two -bg '#10A010' -geometry 10x5+200+20 2> /dev/null &");
    LatestPicture sink;
    rc::CaptureOptions told;
    // This capturer is told of changes, and a new filter on a still screen brings no such notice.
    // It must therefore make a new picture when the filter itself changes.
    told.providers = QDMHookProvider;
    rc::ScreenCapturer capturer(false, 30, told);
    REQUIRE(capturer.init() == ResultCode::Success);
    capturer.startCapturing();
    capturer.OnVideoFrameSinkChange(&sink);
    const auto shows = [&](std::uint32_t one, std::uint32_t two) {
        // This must happen before the terminals paint again by themselves.
        return Installation::waitFor(
            [&] {
                const auto picture = sink.get();
                // The picture is 400 wide, so these are the pixels (60, 70) in the first terminal
                // and (240, 70) in the second.
                return !picture.empty() && picture[70 * 400 + 60] == one && picture[70 * 400 + 240] == two;
            },
            40s);
    };
    CHECK(shows(0xA01010, 0x10A010));
    const HWND one = findWindow(L"one.XTerm"), two = findWindow(L"two.XTerm");
    capturer.setFilteredWindows({one});
    CHECK(shows(0, 0x10A010));
    capturer.setFilteredWindows({one, two});
    CHECK(shows(0, 0));
    // Each call replaces the former list: the first window comes back while the second stays
    // hidden.
    capturer.setFilteredWindows({two});
    CHECK(shows(0xA01010, 0));
}

TEST_CASE("All roads lead to the same picture, with the pointer as the user has it") {
    const TestMachine machine;
    const MachineScreen screen("400x300");
    run("xrandr --setmonitor '*left' 250/100x300/100+0+0 screen");
    run("xrandr --setmonitor right 150/100x200/100+250+100 none");
    run("xterm -geometry 20x5+20+20 2> /dev/null &");
    REQUIRE(
        Installation::waitFor([] { return std::system("xdotool search --class xterm > /dev/null") == 0; }));
    // The sinks are declared before the capturers and so are destroyed after them; no capturer is
    // left with a sink that is gone.
    LatestPicture first, second, third;
    ScreenCapturerDeskDup duplication(true, 30);
    rc::ScreenCapturer server(true, 30);
    // This capturer is notified of changes. A pointer that moves over a still screen is no change.
    rc::CaptureOptions told;
    told.providers = QDMHookProvider | QDMWindowMsgProvider;
    rc::ScreenCapturer listener(true, 30, told);
    for (const auto& [capturer, sink] : {std::pair<IScreenCapturer*, LatestPicture*>(&duplication, &first),
                                         std::pair<IScreenCapturer*, LatestPicture*>(&server, &second),
                                         std::pair<IScreenCapturer*, LatestPicture*>(&listener, &third)}) {
        REQUIRE(capturer->init() == ResultCode::Success);
        capturer->startCapturing();
        capturer->OnVideoFrameSinkChange(sink);
    }
    // The pointer is an arrow on the desktop and a bar in the terminal. Also test the edges of a monitor that
    // does not begin at 0.
    std::vector<std::uint32_t> former;
    // Monitor 0 is the left one, 1 the right one, which begins at (250, 100), and 2 both together.
    // The last place, x = 249, is the column just before the seam, where a pointer reaches over
    // from one monitor to the other.
    for (const auto& [monitor, place] :
         {std::pair(0, "200 200"), std::pair(0, "60 70"), std::pair(1, "250 100"), std::pair(1, "397 297"),
          std::pair(2, "249 150")}) {
        INFO(place);
        duplication.selectMonitor(monitor);
        server.selectMonitor(monitor);
        listener.selectMonitor(monitor);
        // Some small moves follow, since a single jump would not look like a person's hand.
        run("xdotool mousemove " + std::string(place) + " mousemove_relative -- -1 0 mousemove_relative 1 0");
        CHECK(Installation::waitFor([&] {
            const auto one = first.get();
            // The three may still agree on the picture from the former place, so a picture that
            // differs from it is required as well.
            return !one.empty() && one != former && one == second.get() && one == third.get();
        }));
        former = first.get();
    }
    // A later viewer also gets the pointer, although nothing changes. The other viewers may have agreed
    // before the last move.
    LatestPicture late;
    listener.OnVideoFrameSinkChange(&late);
    CHECK(Installation::waitFor([&] {
        const auto picture = late.get();
        return !picture.empty() && picture == first.get();
    }));
    // The late sink is destroyed before the listener, so it has to be taken away from it first.
    listener.OnVideoFrameSinkChange(nullptr);
}
