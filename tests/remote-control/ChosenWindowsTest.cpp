// Windows that are hidden from the technician, or shown alone. No picture may show others. With real programs
// on a real X server.

#include <algorithm>
#include <atomic>
#include <catch2/catch.hpp>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <future>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include <unistd.h>

#include "dwmapi.h"
#include "platform/media/Frame.h"
#include "platform/state/Settings.h"
#include "remote-control/ScreenCapturer.h"
#include "screen/runtime/LogWriter.h"
#include "screen/server/IQDMScreenServer.h"
#include "support/Built.h"
#include "support/Installation.h"
#include "support/LogLines.h"
#include "support/MachineScreen.h"
#include "support/TestMachine.h"
#include "tools/capture/WindowChoice.h"

using namespace std::chrono_literals;

namespace {

// No other window has this colour.
constexpr std::uint32_t secret = 0xA01010;
// Text, background and cursor have the same colour, so whatever the terminal draws inside is made
// of pixels that count as a leak. The space at the end lets callers append more options.
constexpr auto secretTerminal = "xterm -class Secret -bg '#A01010' -fg '#A01010' -cr '#A01010' ";

// Checks all pixels of all pictures.
class Searcher final : public qdmmedialib::IVideoFrameSink {
public:
    // Takes ownership of the frame and copies its pixels, so the tests can look at them after the
    // frame is gone. The copy expects rows without padding, width times height pixels in one
    // piece.
    void push(qdmmedialib::IVideoFrame* frame) override {
        const std::unique_ptr<platform::media::Frame> owned(static_cast<platform::media::Frame*>(frame));
        const auto* const pixels = static_cast<const std::uint32_t*>(owned->pixels().address());
        const std::lock_guard lock(_mutex);
        _width = owned->width;
        _pixels.assign(pixels, pixels + owned->width * owned->height);
        // Clears the top byte, so a pixel compares equal to a plain colour whatever its alpha is:
        // 0xFFA01010 becomes 0xA01010.
        for (auto& pixel : _pixels) pixel &= 0xFFFFFF;
        ++count;
        // Counts pictures with at least one such pixel, not the pixels.
        if (std::find(_pixels.begin(), _pixels.end(), secret) != _pixels.end()) ++leaks;
    }

    std::size_t size() const {
        const std::lock_guard lock(_mutex);
        return _pixels.size();
    }
    std::vector<std::uint32_t> pixels() const {
        const std::lock_guard lock(_mutex);
        return _pixels;
    }
    // Before the first picture the answer is 0xFFFFFFFF. No stored pixel can have this value,
    // since push() clears the top byte, so shows() just goes on waiting. The point must lie inside
    // the picture, as it is not checked.
    std::uint32_t at(int x, int y) const {
        const std::lock_guard lock(_mutex);
        return _pixels.empty() ? 0xFFFFFFFF : _pixels[static_cast<std::size_t>(y * _width + x)];
    }
    bool shows(int x, int y, std::uint32_t colour) const {
        return Installation::waitFor([&] { return at(x, y) == colour; });
    }
    // Waits for pictures that were begun after this call.
    void waitForMore(int more = 2) const {
        // A picture that is already under way may arrive first. The capturer makes them one after
        // another, so the second new one was begun after this call, which is why two is the
        // default.
        const int before = count;
        REQUIRE(Installation::waitFor([&] { return count >= before + more; }));
    }

    // The tests read these two without the lock while push() may be running on the capturer's
    // thread, so they are atomic.
    std::atomic<int> count = 0;
    std::atomic<int> leaks = 0;

private:
    // Guards the width together with the pixels, because at() needs both from the same picture.
    mutable std::mutex _mutex;
    int _width = 0;
    std::vector<std::uint32_t> _pixels;
};

// Starts a capturer that sends its pictures to the sink.
std::unique_ptr<rc::ScreenCapturer> capture(const rc::CaptureOptions& options, Searcher& sink) {
    auto capturer = std::make_unique<rc::ScreenCapturer>(false, 30, options);
    REQUIRE(capturer->init() == rc::IScreenCapturer::ResultCode::Success);
    capturer->startCapturing();
    // The capturer gets a plain pointer, so the sink has to outlive it. Tests declare the sink
    // first, which makes it the last to be destroyed.
    capturer->OnVideoFrameSinkChange(&sink);
    return capturer;
}

// Ends the test if the command fails. Its output is thrown away, so the command itself is noted
// for the report.
void run(const std::string& command) {
    INFO(command);
    REQUIRE(std::system((command + " > /dev/null 2>&1").c_str()) == 0);
}

// Starts a program that ends with the screen.
void start(const std::string& command) {
    // The shell does not wait for a program in the background and reports success even if it
    // cannot start. Callers that need its window must wait for the window.
    run(command + " > /dev/null 2>&1 &");
}

// Finds a child process of `parent`, by default of this process.
pid_t findProcess(const std::string& name, pid_t parent = getpid()) {
    // The shell's own command line contains the name too, and the shell is a child of this
    // process, so pgrep could find it. With exec the shell turns into pgrep, which does not report
    // itself.
    std::FILE* const list = popen(("exec pgrep -f " + name + " -P " + std::to_string(parent)).c_str(), "re");
    pid_t process = 0;
    // Reads the first match only. Without a match there is no number to read, and the result is 0.
    const bool isFound = std::fscanf(list, "%d", &process) == 1;
    pclose(list);
    return isFound ? process : 0;
}

// The search fails as long as no visible window matches, so this polls until the window is mapped
// and not just until its program runs.
void waitForWindow(const std::string& search) {
    REQUIRE(Installation::waitFor([&] {
        return std::system(("xdotool search --onlyvisible " + search + " > /dev/null").c_str()) == 0;
    }));
}

// Looks through the memory map of this process, so it tells whether the library is loaded here,
// not in other programs.
bool isFilterHookLoaded() {
    std::ifstream modules("/proc/self/maps");
    for (std::string line; std::getline(modules, line);) {
        if (line.find("/QDMFilterHook") != std::string::npos) return true;
    }
    return false;
}

// Hides a window that is invisible whenever a capturer looks for it, and is back immediately.
class BlinkingWindow final : public IQDMWindowFilter {
public:
    // IQDMWindowFilter
    bool AddFilteredWindows(CQDMWindows& windows) const override {
        const auto tell = [](const std::string& command) {
            return std::system(("xdotool search --class Secret " + command + " --sync").c_str()) == 0;
        };
        // Waits until the same search that the capturer's answer comes from finds nothing. The
        // list is new for each look, so an earlier result cannot keep it from being empty.
        const bool isAway = tell("windowunmap") && Installation::waitFor([this] {
                                CQDMWindows hidden;
                                return _choice.AddFilteredWindows(hidden) && hidden.empty();
                            });
        // The order makes the gap: the list is filled while the window is away, and the window is
        // mapped again before the capturer gets the list. So the list lacks a window that is
        // visible when the picture is taken. If a step fails, the whole look fails.
        return isAway && _choice.AddFilteredWindows(windows) && tell("windowmap");
    }

private:
    const WindowChoice _choice{"Secret"};
};

} // namespace

TEST_CASE("No picture ever shows a pixel of a hidden window") {
    const TestMachine machine;
    const MachineScreen screen("800x600");
    // Catch runs the test from its beginning for each value, so the machine and the screen are new
    // each time too.
    const auto grabber = GENERATE(QDMGrabber::BitBlt, QDMGrabber::Magnifier, QDMGrabber::MegaGrabber);
    CAPTURE(static_cast<int>(grabber));
    const WindowChoice hidden("Secret");
    rc::CaptureOptions options;
    options.grabber = grabber;
    options.hidden = &hidden;
    Searcher sink;
    start("xterm -bg '#204060' -geometry 40x12+50+50");
    waitForWindow("--class XTerm");
    start(std::string(secretTerminal) + "-geometry 40x12+100+100");
    waitForWindow("--class Secret");
    const auto capturer = capture(options, sink);
    sink.waitForMore();
    CHECK(sink.leaks == 0);

    for (int round = 0; round < 3; ++round) {
        std::string moves = "xdotool search --class Secret";
        for (int i = 0; i < 20; ++i) {
            // One xdotool process does all twenty steps, 20 ms apart, so pictures are taken in the
            // middle of the movement. The window goes from 10,0 with a width of 200 to 390,190
            // with a width of 390, where its right edge is at 780 of 800.
            moves += " windowmove " + std::to_string(10 + 20 * i) + " " + std::to_string(10 * i) +
                     " windowsize " + std::to_string(200 + 10 * i) + " 150 sleep 0.02";
        }
        run(moves);
        start(built("tests/HungWindow") + " 300 100 200 200");
        // This window has a shape that covers only a small part of its rectangle.
        start("xeyes -geometry 200x200+250+150");
        if (grabber == QDMGrabber::Magnifier) {
            const auto companion = [] { return findProcess("QDMSupportM32"); };
            const pid_t process = companion();
            // A result of 0 means that nothing was found, and kill() with 0 would hit the whole
            // process group of the test.
            REQUIRE(process > 1);
            // A crash of the companion program does not end the pictures.
            REQUIRE(kill(process, SIGKILL) == 0);
            // Both conditions are needed: for a while there may be no companion at all, and the
            // killed one may still be listed.
            REQUIRE(Installation::waitFor([&] { return companion() > 1 && companion() != process; }));
        }
        // A closed window is visible until the window manager has removed its frame.
        const pid_t manager = findProcess("openbox", findProcess("tools/screen"));
        REQUIRE(manager > 1);
        REQUIRE(Installation::waitFor([&] {
            // Stops the manager again in each attempt. If the server answers, the manager stays
            // stopped until the SIGCONT further down. If not, it runs on for a moment so that it
            // can give up its lock, and the next attempt follows.
            kill(manager, SIGSTOP);
            // If the window manager has locked the X server when it is stopped, all programs hang. So check
            // this.
            const bool isServerFree = std::system("timeout 2 xdotool getmouselocation > /dev/null") == 0;
            if (!isServerFree) kill(manager, SIGCONT);
            return isServerFree;
        }));
        // The manager cannot clean up now, so the frame of the killed window stays on the screen
        // while the next pictures are taken.
        run("xdotool search --class Secret windowkill");
        sink.waitForMore();
        // The manager has to run again before the new terminal starts, since it is the one that
        // maps new windows.
        REQUIRE(kill(manager, SIGCONT) == 0);
        start(std::string(secretTerminal) + "-geometry 40x12+100+100");
        waitForWindow("--class Secret");
    }
    // Without enough pictures, the absence of leaks would prove little.
    CHECK(sink.count > 20);
    CHECK(sink.leaks == 0);
    // Other windows are visible, also below a hidden window, unless the picture is a copy of the screen.
    run("xdotool search --class Secret windowmove 50 50");
    // Both terminals have 40x12 characters and now begin near 50,50, so the hidden one covers the
    // blue one at this point. BitBlt gives black there, the others give the blue from below.
    CHECK(sink.shows(200, 150, grabber == QDMGrabber::BitBlt ? 0 : 0x204060));
}

TEST_CASE("A hidden window that was closed during the check stays hidden when it is back") {
    const TestMachine machine;
    const MachineScreen screen("800x600");
    const auto grabber = GENERATE(QDMGrabber::BitBlt, QDMGrabber::Magnifier, QDMGrabber::MegaGrabber);
    CAPTURE(static_cast<int>(grabber));
    start("xterm -bg '#204060' -geometry 40x12+50+50");
    waitForWindow("--class XTerm");
    start(std::string(secretTerminal) + "-geometry 40x12+400+300");
    waitForWindow("--class Secret");
    const BlinkingWindow hidden;
    rc::CaptureOptions options;
    options.grabber = grabber;
    options.hidden = &hidden;
    Searcher sink;
    const auto capturer = capture(options, sink);
    // The blue terminal has to be seen, so a capturer that sends nothing, or only black, does not
    // pass. The hidden terminal begins at 400,300 and does not cover this point.
    CHECK(sink.shows(200, 150, 0x204060));
    sink.waitForMore();
    CHECK(sink.leaks == 0);
}

TEST_CASE("A pause waits for one picture at most, however long each takes") {
    struct SlowFilter final : IQDMWindowFilter {
        // Succeeds without naming a window, so pictures are still made, but each look costs 100
        // ms.
        bool AddFilteredWindows(CQDMWindows&) const override {
            std::this_thread::sleep_for(100ms);
            return true;
        }
    };
    const TestMachine machine;
    const MachineScreen screen("400x300");
    const SlowFilter hidden;
    rc::CaptureOptions options;
    options.hidden = &hidden;
    Searcher sink;
    const auto capturer = capture(options, sink);
    REQUIRE(Installation::waitFor([&] { return sink.count > 0; }));
    for (int i = 0; i < 5; ++i) {
        const auto asked = std::chrono::steady_clock::now();
        capturer->pauseCapturing();
        // Ten looks alone would take up this second, so a pause that lets picture after picture go
        // first fails here.
        CHECK(std::chrono::steady_clock::now() - asked < 1s);
        capturer->startCapturing();
        // Longer than one look of the filter, so that the capturer is busy with pictures again
        // when the next pause comes.
        std::this_thread::sleep_for(150ms);
    }
}

TEST_CASE("Chosen windows are seen whole and alone, with their menus, in a picture of the monitor's size") {
    const TestMachine machine;
    const MachineScreen screen("800x600");
    const WindowChoice shared("XTerm"), hidden("Secret");
    rc::CaptureOptions options;
    options.shared = &shared;
    options.hidden = &hidden;
    Searcher sink;
    const auto capturer = capture(options, sink);
    // No chosen window exists yet.
    sink.waitForMore();
    // Black, and not the whole screen, is what an empty choice must give.
    CHECK(sink.at(400, 300) == 0);

    start("xterm -name blue -bg '#204060' -geometry 40x12+50+50");
    CHECK(sink.shows(200, 150, 0x204060));
    start(std::string(secretTerminal) + "-geometry 40x20+100+100");
    waitForWindow("--class Secret");
    start(built("tests/HungWindow") + " 60 60 100 400");
    // The right result is that nothing changes, so there is no new colour to wait for. Ten more
    // pictures give a mistake time to show.
    sink.waitForMore(10);
    // The secret terminal begins at 100,100 and covers the blue one here, but the chosen window is
    // seen as if nothing lay above it.
    CHECK(sink.at(200, 150) == 0x204060);
    CHECK(sink.at(100, 100) == 0x204060);
    CHECK(sink.at(100, 400) == 0);
    CHECK(sink.at(700, 500) == 0);

    start("xterm -name green -bg '#307030' -geometry 20x5+600+400");
    CHECK(sink.shows(650, 450, 0x307030));
    // The menu is longer than its terminal.
    run("xdotool mousemove 650 450 keydown ctrl mousedown 1");
    // The terminal has only five rows from 400 down, so at 540 it is the menu that fills the
    // point. Its colour does not matter, as long as it is not the black of an empty place.
    CHECK(Installation::waitFor([&] { return sink.at(690, 540) != 0; }));
    // The pointer leaves the menu before the button is released, so no entry is chosen.
    run("xdotool mousemove 10 590 mouseup 1 keyup ctrl");
    run("xdotool search --classname blue windowmove 300 300");
    CHECK(sink.shows(400, 400, 0x204060));
    // This point was blue before the move. It must turn black again and not keep old pixels.
    CHECK(sink.shows(100, 100, 0));
    run("xdotool search --classname blue windowkill");
    CHECK(sink.shows(400, 400, 0));
    CHECK(sink.leaks == 0);
}

// Tests all ways of capturing that can hide windows, at the same time.
TEST_CASE("Windows stay hidden and chosen on a screen of another size and on another monitor") {
    const TestMachine machine;
    const MachineScreen screen("800x600");
    start("xterm -bg '#204060' -geometry 40x12+50+50");
    waitForWindow("--class XTerm");
    start(std::string(secretTerminal) + "-geometry 40x12+100+100");
    waitForWindow("--class Secret");

    // Each capturer has its own thread, on which it uses these choices.
    struct Road {
        const WindowChoice hidden{"Secret"}, shared{"XTerm"};
        rc::CaptureOptions options = {};
        Searcher sink = {};
        // The last member, so it is destroyed first, while the choices and the sink that it uses
        // still exist.
        std::unique_ptr<rc::ScreenCapturer> capturer = {};
    };
    // The options point to choices in the same Road. Through the pointers, a Road stays at its
    // address when the vector grows.
    std::vector<std::unique_ptr<Road>> roads;
    for (const auto grabber : {QDMGrabber::Automatic, QDMGrabber::BitBlt, QDMGrabber::MegaGrabber}) {
        roads.push_back(std::make_unique<Road>());
        roads.back()->options.grabber = grabber;
    }
    // The fourth road keeps the default grabber and shows chosen windows alone, in addition to
    // hiding the secret one.
    roads.push_back(std::make_unique<Road>());
    roads.back()->options.shared = &roads.back()->shared;
    for (const auto& road : roads) road->options.hidden = &road->hidden;
    const auto haveSize = [&](std::size_t size) {
        for (const auto& road : roads) {
            // The distance of the reference from the beginning of the vector is the index of the
            // road.
            INFO("road " << &road - roads.data() << ", " << size << " pixels");
            REQUIRE(Installation::waitFor([&] { return road->sink.size() == size; }));
        }
    };
    // Starts new capturers after a change of the monitors, as the client does.
    const auto beginAnew = [&](std::size_t size) {
        for (const auto& road : roads) {
            // The new capturer is running before the assignment destroys the old one, so for a
            // moment both may send pictures to the sink. The wait for the right size gets past
            // late pictures of the old size.
            road->capturer = capture(road->options, road->sink);
        }
        haveSize(size);
    };
    beginAnew(800 * 600);

    run("xrandr --newmode small 25 640 656 752 800 480 490 492 525");
    run("xrandr --addmode screen small");
    for (const std::string mode : {"small", "800x600", "small"}) {
        run("xrandr --output screen --mode " + mode);
        // The old capturers are still running here, so the window moves on a screen that has just
        // changed under them. The sinks keep their counts over all rounds, and a leak is found at
        // the end.
        run("xdotool search --class Secret windowmove 60 60 windowmove 150 150");
        beginAnew(mode == "small" ? 640 * 480 : 800 * 600);
    }
    run("xrandr --setmonitor '*left' 400/100x480/100+0+0 screen");
    // The two monitors share the 640 pixels of the small mode: the left one has 400 and is the
    // primary one, the right one has 240 and begins at 400.
    run("xrandr --setmonitor right 240/100x480/100+400+0 none");
    run("xdotool search --class Secret windowmove 350 150 windowmove 150 150");
    beginAnew(400 * 480);
    for (const auto& road : roads) REQUIRE(road->capturer->selectMonitor(1));
    haveSize(240 * 480);
    // At 350 the window begins left of the border at 400 and reaches over it. At 420 it begins
    // inside the monitor that is captured now.
    run("xdotool search --class Secret windowmove 350 150 windowmove 420 100");
    for (const auto& road : roads) {
        INFO("road " << &road - roads.data());
        road->sink.waitForMore();
        CHECK(road->sink.leaks == 0);
    }
}

TEST_CASE("All ways to get at the pixels give the same picture") {
    const TestMachine machine;
    const MachineScreen screen("800x600");
    // Unlike a shell, cat prints nothing by itself, so the terminal stays the same while the
    // pictures are compared.
    start("xterm -bg '#204060' -geometry 40x12+50+50 -e cat");
    start("xlogo -geometry 200x200+300+100");
    // This window is not a rectangle.
    start("xeyes -geometry 200x100+200+250");
    waitForWindow("--class XTerm");
    waitForWindow("--class XLogo");
    waitForWindow("--class XEyes");
    constexpr QDMGrabber grabbers[] = {QDMGrabber::BitBlt, QDMGrabber::Automatic, QDMGrabber::Magnifier,
                                       QDMGrabber::Compositor, QDMGrabber::MegaGrabber};
    // A Searcher holds a mutex and cannot be moved, so the vector gets its full size at once.
    std::vector<Searcher> sinks(std::size(grabbers));
    std::vector<std::unique_ptr<rc::ScreenCapturer>> capturers;
    for (std::size_t i = 0; i < sinks.size(); ++i) {
        rc::CaptureOptions options;
        options.grabber = grabbers[i];
        capturers.push_back(capture(options, sinks[i]));
    }
    // The other pictures are compared with this one, so it must show the right thing first.
    // Otherwise black pictures would be equal too.
    CHECK(sinks[0].shows(200, 150, 0x204060));
    for (std::size_t i = 1; i < sinks.size(); ++i) {
        INFO("grabber " << static_cast<int>(grabbers[i]));
        CHECK(Installation::waitFor([&] {
            const auto picture = sinks[i].pixels();
            // The capturers do not run in step, so the comparison is repeated until two pictures
            // match. An empty one does not count, since two sinks without pictures would be equal.
            return !picture.empty() && picture == sinks[0].pixels();
        }));
    }
}

TEST_CASE("On a desktop without composition there is another picture, but none that shows what is hidden") {
    const TestMachine machine;
    const MachineScreen screen("400x300");
    REQUIRE(platform::setSetting("composition", "off"));
    const LogLines log;
    rc::initLogWrapper(common::ILogger::Level::Debug);
    const WindowChoice hidden("Secret");
    const bool isAnythingHidden = GENERATE(false, true);
    rc::CaptureOptions options;
    options.grabber = QDMGrabber::Magnifier;
    options.hidden = isAnythingHidden ? &hidden : nullptr;
    Searcher sink;
    {
        // The capturer ends with this block, so no picture can arrive any more when the count is
        // checked below.
        const auto capturer = capture(options, sink);
        const auto* const expected =
            isAnythingHidden ? "GetNextFrame failed to setup update source" : "Fallback.";
        CHECK(Installation::waitFor([&] { return !log.find(expected).empty(); }));
        if (!isAnythingHidden) sink.waitForMore();
    }
    // With a hidden window there must be no picture at all. Without one, the fallback must have
    // delivered some.
    CHECK((sink.count == 0) == isAnythingHidden);
    QDMSetLogger(nullptr);
}

TEST_CASE("Without composition, pictures wait for hidden windows to lie still, but not for long") {
    const TestMachine machine;
    const MachineScreen display("800x600");
    const auto grabber = GENERATE(QDMGrabber::BitBlt, QDMGrabber::MegaGrabber);
    CAPTURE(static_cast<int>(grabber));
    WindowChoice hidden("Secret");
    // Uses the screen server without a ScreenCapturer, so the test asks for each picture itself
    // and sees which ones are refused.
    const std::unique_ptr<IQDMScreenServer, decltype(&DestroyScreenServer)> server(CreateScreenServer(),
                                                                                   &DestroyScreenServer);
    REQUIRE(server);
    const auto screen = server->CreateScreen();
    DWORD providers = QDMFullscreenUpdatedProvider | QDMWindowMsgProvider;
    REQUIRE(screen->Start(providers, grabber) == QDMSuccess);
    REQUIRE(screen->SetCaptureScope({QDMGetPrimaryMonitor(), &hidden}) == QDMSuccess);
    int leaks = 0;
    const auto takePicture = [&] {
        CQDMFrame frame;
        REQUIRE(screen->GetNextFrame(frame) == QDMSuccess);
        // A refused picture is no error: the call succeeds, but the frame has no changes. This has
        // to be read before the frame is released.
        const bool isNew = !frame.changes.IsEmpty();
        if (isNew) {
            const auto* const pixels = reinterpret_cast<const std::uint32_t*>(frame.image->GetData());
            const auto& info = frame.image->GetImageInfo();
            leaks += std::any_of(pixels, pixels + info.width * info.height,
                                 [](std::uint32_t pixel) { return (pixel & 0xFFFFFF) == secret; });
        }
        screen->ReleaseFrame();
        return isNew;
    };

    // When the windows are composed separately, no program needs to watch them.
    REQUIRE(Installation::waitFor(takePicture));
    CHECK(!isFilterHookLoaded());
    REQUIRE(DwmEnableComposition(DWM_EC_DISABLECOMPOSITION) == S_OK);
    REQUIRE(Installation::waitFor([&] {
        // The hook comes only while pictures are asked for, so the wait has to go on taking them.
        takePicture();
        return isFilterHookLoaded();
    }));

    // This program starts after the beginning of the watch.
    start(std::string(secretTerminal) + "-geometry 40x12+100+100");
    waitForWindow("--class Secret");
    REQUIRE(Installation::waitFor(takePicture));
    std::string moves = "xdotool search --class Secret";
    for (int i = 0; i < 40; ++i) moves += " windowmove --sync " + std::to_string(5 * i) + " 100 sleep 0.02";
    // The moves take at least 0.8 seconds, 40 steps of 20 ms, and run on another thread so that
    // pictures can be asked for in the meantime.
    const auto end = std::async(std::launch::async, [&] { return std::system(moves.c_str()); });
    int refused = 0, taken = 0;
    while (end.wait_for(std::chrono::milliseconds(5)) != std::future_status::ready) {
        if (!takePicture()) {
            ++refused;
        } else if (refused > 0) {
            // Counts only pictures after the first refusal. They show that a window that keeps
            // moving does not hold up the pictures until it rests.
            ++taken;
        }
    }
    CHECK(refused > 0);
    CHECK(taken > 0);
    // The window manager works in order, so the hidden window does not move any more. Other windows may.
    start("xterm -bg '#204060' -geometry 40x12+50+300");
    waitForWindow("--class XTerm");
    REQUIRE(Installation::waitFor(takePicture));
    run("xdotool search --class XTerm windowmove --sync 100 300 windowmove --sync 50 300");
    // The last moves were those of a window that is not hidden, so none of these pictures may be
    // refused.
    for (int i = 0; i < 10; ++i) CHECK(takePicture());

    // All windows can cover the chosen ones, so all are watched.
    CQDMWindows chosen;
    REQUIRE(WindowChoice("XTerm").AddFilteredWindows(chosen));
    // Nothing is named as hidden any more. The secret terminal must still stay out because it is
    // not among the chosen windows, and its pixels still count as leaks.
    REQUIRE(screen->SetCaptureScope({chosen, nullptr}) == QDMSuccess);
    REQUIRE(Installation::waitFor(takePicture));
    // A busy computer may look only after the end of a move. So the window moves on, always to another place,
    // since two looks would not notice a window that has returned.
    const auto refusesAfterMove = [&](const std::string& window) {
        const char *place = "60 310", *next = "70 320";
        return Installation::waitFor([&] {
            run("xdotool search --class " + window + " windowmove --sync " + place);
            // The places alternate, 60 310, then 70 320, then 60 310 again, so each attempt really
            // moves the window.
            std::swap(place, next);
            return !takePicture();
        });
    };
    CHECK(refusesAfterMove("Secret"));
    CHECK(Installation::waitFor(takePicture));
    // This also works when the windows have moved away after a refused picture.
    CHECK(refusesAfterMove("XTerm"));
    run("xdotool search --class XTerm windowmove --sync 400 300");
    CHECK(Installation::waitFor(takePicture));

    REQUIRE(DwmEnableComposition(DWM_EC_ENABLECOMPOSITION) == S_OK);
    CHECK(Installation::waitFor([&] {
        takePicture();
        return !isFilterHookLoaded();
    }));
    CHECK(leaks == 0);
}
