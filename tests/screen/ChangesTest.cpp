#include <atomic>
#include <catch2/catch.hpp>
#include <chrono>
#include <cstdlib>
#include <map>
#include <set>
#include <thread>

#include "platform/desktop/InjectedInput.h"
#include "platform/state/Settings.h"
#include "screen/capture/DiffPicker.h"
#include "screen/display/RegionSet.h"
#include "screen/providers/ProviderManager.h"
#include "screen/runtime/LogWriter.h"
#include "screen/server/IQDMScreenServer.h"
#include "support/Installation.h"
#include "support/LogLines.h"
#include "support/MachineScreen.h"
#include "support/ScreenReader.h"
#include "support/ScreenSession.h"
#include "support/TestMachine.h"

using namespace std::chrono_literals;

namespace {

struct MoveListener final : IQDMMouseUpdateCollector {
    void OnMousePositionChanged() override { hasMoved = true; }
    void OnCursorShapeChanged(const CQDMCursor&) override {}
    std::atomic<bool> hasMoved = false;
};

// Watches the whole screen with these providers.
class Viewer {
public:
    explicit Viewer(DWORD providers, QDMGrabber grabber = QDMGrabber::BitBlt) {
        REQUIRE(_server);
        _screen = _server->CreateScreen();
        REQUIRE(_screen->Start(providers, grabber) == QDMSuccess);
        REQUIRE(_screen->SetCaptureScope({QDMGetPrimaryMonitor(), nullptr}) == QDMSuccess);
        // The first picture has changes everywhere.
        CHECK(next().GetBounds() == QDMGetPrimaryMonitor().rect);
    }

    // The changes of the next picture.
    CQDMRegion_Win32 next() {
        CQDMFrame frame;
        REQUIRE(_screen->GetNextFrame(frame) == QDMSuccess);
        _screen->ReleaseFrame();
        return frame.changes.changed;
    }
    // All changes until the screen has been still for a while.
    CQDMRegion_Win32 settle() {
        CQDMRegion_Win32 all;
        for (auto end = std::chrono::steady_clock::now() + 500ms; std::chrono::steady_clock::now() < end;
             std::this_thread::sleep_for(10ms)) {
            const auto changes = next();
            if (changes.IsEmpty()) continue;
            all.Union(changes);
            end = std::chrono::steady_clock::now() + 500ms;
        }
        return all;
    }

    // waitForAny() waits for a change, and waitFor() until a whole area has changed.
    CQDMRegion_Win32 waitForAny() {
        CQDMRegion_Win32 changes;
        REQUIRE(Installation::waitFor([&] {
            changes = next();
            return !changes.IsEmpty();
        }));
        return changes;
    }
    void waitFor(const CQDMRect& place) {
        CQDMRegion_Win32 missing(place);
        while (!missing.IsEmpty()) missing.Subtract(waitForAny());
    }

    IQDMScreen& screen() { return *_screen; }

private:
    const std::unique_ptr<IQDMScreenServer, decltype(&DestroyScreenServer)> _server{CreateScreenServer(),
                                                                                    &DestroyScreenServer};
    std::unique_ptr<IQDMScreen> _screen;
};

// A clock in a window, which changes every second.
class Clock {
public:
    Clock()
        : _program(popen("exec setpriv --pdeathsig TERM xclock -update 1 -geometry 100x100+300+200 "
                         "2> /dev/null",
                         "w")) {
        runOnHost("xdotool search --sync --onlyvisible --class xclock");
    }
    ~Clock() {
        close();
        pclose(_program);
    }

    void move(int x, int y) const {
        runOnHost("xdotool search --class xclock windowmove " + std::to_string(x) + " " + std::to_string(y));
    }
    void close() const { std::system("xdotool search --class xclock windowkill 2> /dev/null > /dev/null"); }

private:
    std::FILE* const _program;
};

bool covers(const CQDMRegion_Win32& region, const CQDMRect& rect) {
    CQDMRegion_Win32 missing(rect);
    missing.Subtract(region);
    return missing.IsEmpty();
}

// The place of the clock with its frame.
constexpr CQDMRect clockFace(310, 230, 390, 310);
constexpr CQDMRect aroundClock(290, 190, 420, 340);

} // namespace

TEST_CASE("A picture costs what has changed since the last one") {
    const TestMachine machine;
    const MachineScreen display;
    const auto [providers, composition] =
        GENERATE(table<DWORD, const char*>({{QDMHookProvider | QDMWindowMsgProvider, "on"},
                                            {DWORD{QDMDiffPicker}, "on"},
                                            {DWORD{QDMDiffPicker}, "off"}}));
    const bool isTold = providers != QDMDiffPicker, isWhole = composition == std::string("on");
    REQUIRE(platform::setSetting("composition", composition));
    Viewer viewer(providers);
    CHECK(viewer.screen().GetSubscribedProviders() == providers);
    auto& statistics = viewer.screen().GetStat();
    statistics.Enable();
    std::map<std::wstring, std::uint64_t> costs;
    // A busy screen needs some time.
    REQUIRE(Installation::waitFor([&] {
        statistics.GetAndReset();
        const bool isStill = viewer.settle().IsEmpty();
        costs = statistics.GetAndReset();
        return isStill;
    }));
    const auto grabs = costs[L"TotalNumberOfGrabs"], pixels = costs[L"TotalNumberOfPixelsGrabbed"];
    CHECK(isTold == (grabs == 0));
    // Where it is slow to read the whole screen, only the checked lines are read.
    CHECK(pixels == grabs * 1280 * (isWhole ? 800 : 2));

    const Clock clock;
    viewer.waitFor(clockFace);
    // Wait for the window manager. The hands of the clock don't move before the next second.
    viewer.settle();
    for (int tick = 0; tick < 2; ++tick) {
        const auto bounds = viewer.waitForAny().GetBounds();
        INFO("tick " << tick << " with " << providers << ": " << bounds.left << ' ' << bounds.top << ' '
                     << bounds.right << ' ' << bounds.bottom);
        CHECK(covers(CQDMRegion_Win32(aroundClock), bounds));
    }
    // The old place of the window changes, too.
    clock.move(800, 500);
    viewer.waitFor(clockFace);
    clock.move(300, 200);
    viewer.waitFor(clockFace);
    clock.close();
    viewer.waitFor(clockFace);
}

TEST_CASE("A window that has moved is told of, also while the screen keeps windows apart") {
    const TestMachine machine;
    const MachineScreen display("800x600");
    Viewer viewer(QDMHookProvider, QDMGrabber::Magnifier);
    // This terminal does not paint again by itself.
    runOnHost("xterm -class Plain -geometry 40x12+50+50 > /dev/null 2>&1 &");
    runOnHost("xdotool search --sync --onlyvisible --class Plain");
    for (const char* const place : {"300 200", "50 50"}) {
        viewer.settle();
        runOnHost(std::string("xdotool search --class Plain windowmove ") + place);
        viewer.waitFor({100, 100, 150, 150});
    }
}

TEST_CASE("Without notifications, the provider looks for changes") {
    const LogLines log;
    rc::initLogWrapper(common::ILogger::Level::Debug);
    const TestMachine machine;
    const auto [screen, provider, subscribed, reason] =
        GENERATE(table<const char*, DWORD, DWORD, const char*>(
            {{"800x600 --without DAMAGE", QDMHookProvider, QDMDiffPicker,
              "Failed to initialize hook (SetHook)."},
             {"800x600", QDMMirrorDriverProvider, QDMHookProvider | QDMDiffPicker,
              "Mirror driver not found!"}}));
    const MachineScreen display(screen);
    Viewer viewer(provider);
    CHECK(viewer.screen().GetSubscribedProviders() == subscribed);
    CHECK_FALSE(log.find(reason).empty());
    CHECK_FALSE(log.find("Restarting with default providers.").empty());
    const Clock clock;
    viewer.waitFor(clockFace);
    QDMSetLogger(nullptr);
}

TEST_CASE("Programs report their changes through the interface for blind people") {
    const TestMachine machine;
    const MachineScreen display;
    const LogLines log;
    rc::initLogWrapper(common::ILogger::Level::Debug);
    unsetenv("DBUS_SESSION_BUS_ADDRESS");
    {
        Viewer viewer(QDMAccessibilityHookProvider);
        CHECK(viewer.screen().GetSubscribedProviders() == (QDMHookProvider | QDMDiffPicker));
        CHECK_FALSE(log.find("Setting hook FAILED").empty());
    }

    const ScreenReader reader("FeatherPad");
    std::FILE* const editor = popen(
        "exec setpriv --pdeathsig TERM featherpad --standalone "
        "> /dev/null 2>&1",
        "w");
    runOnHost("xdotool search --sync --onlyvisible --class featherpad windowfocus --sync");
    reader.start();
    REQUIRE(reader.reads("File"));
    Viewer viewer(QDMAccessibilityHookProvider);
    CHECK(viewer.screen().GetSubscribedProviders() == QDMAccessibilityHookProvider);
    CHECK(Installation::waitFor([&] {
        runOnHost("xdotool type a");
        return !viewer.next().IsEmpty();
    }));
    // Movements of the pointer are reported, too.
    MoveListener listener;
    CQDMProviderManager providers(QDMFindMirrorDriver);
    REQUIRE(providers.SubscribeMouse(listener, QDMAccessibilityHookProvider));
    CHECK(Installation::waitFor([&] {
        runOnHost("xdotool mousemove_relative 1 1");
        return listener.hasMoved.load();
    }));
    CHECK(providers.UnsubscribeMouse(listener, QDMAccessibilityHookProvider));
    runOnHost("xdotool search --onlyvisible --class featherpad windowkill");
    pclose(editor);
    QDMSetLogger(nullptr);
}

// A listener reads the position itself, and may have read it while the pointer was away.
TEST_CASE("A pointer that is back at once has moved all the same") {
    const TestMachine machine;
    const MachineScreen display;
    const auto moveTo = [](std::initializer_list<int> columns) {
        CHECK(platform::InjectedInput::with([&](auto& input) {
            for (const int x : columns) input.move(x, 100);
        }));
    };
    moveTo({100});
    MoveListener listener;
    CQDMProviderManager providers(QDMFindMirrorDriver);
    REQUIRE(providers.SubscribeMouse(listener, QDMMouseHookProvider));
    while (Installation::waitFor([&] { return listener.hasMoved.exchange(false); }, 1s)) continue;
    moveTo({101, 100});
    CHECK(Installation::waitFor([&] { return listener.hasMoved.load(); }));
    CHECK(providers.UnsubscribeMouse(listener, QDMMouseHookProvider));
}

TEST_CASE("Two pictures differ from the first to the last pixel that does") {
    const auto [bits, isTopDown] =
        GENERATE(table<std::uint32_t, bool>({{32, true}, {32, false}, {24, false}, {16, true}}));
    const auto info = CQDMImageInfo::Make(7, 30, bits, isTopDown);
    CQDMByteArrayImageBuffer current(info), previous(info);
    const CQDMRect all = info.GetRect();
    CQDMRect found;
    CHECK_FALSE(QDMTrimChangedRect(current, previous, all, found));

    const auto change = [&](LONG x, LONG y) { current.GetData()[info.GetOffset(x, y)] ^= 1; };
    change(6, 3);
    CHECK((QDMTrimChangedRect(current, previous, all, found) && found == CQDMRect(6, 3, 7, 4)));
    change(2, 20);
    change(4, 29);
    CHECK((QDMTrimChangedRect(current, previous, all, found) && found == CQDMRect(2, 3, 7, 30)));
    // Only the given area is compared.
    CHECK((QDMTrimChangedRect(current, previous, {0, 10, 7, 25}, found) && found == CQDMRect(2, 20, 3, 21)));
    for (const CQDMRect outside :
         {CQDMRect(-1, 0, 7, 30), CQDMRect(0, 0, 8, 30), CQDMRect(0, 0, 7, 31), CQDMRect()}) {
        CHECK_FALSE(QDMTrimChangedRect(current, previous, outside, found));
    }
}

TEST_CASE("Every line has its turn, also in a picture of a few lines") {
    const LONG height = GENERATE(1, 7, 19, 101, 1080);
    CQDMScanlineEnum bands(2);
    bands.Reset({0, 0, 10, height});
    std::set<LONG> lines;
    const LONG count = (height + 1) / 2, perRound = std::max(count / 10, LONG{1});
    for (LONG seen = 0; seen < count; seen += perRound) {
        bands.BeginRound();
        for (auto band = bands.NextBand(); !band.IsEmpty(); band = bands.NextBand()) {
            for (LONG line = band.top; line < band.bottom; ++line) lines.insert(line);
        }
    }
    CHECK(lines.size() == static_cast<std::size_t>(height));
}

TEST_CASE("What has moved twice comes from its first place, and what is new stays so") {
    const auto region = [](LONG left, LONG right) { return CQDMRegion_Win32(CQDMRect(left, 0, right, 10)); };
    CQDMRegionSet set;
    set.AddMove({0, 0, region(0, 10)});
    set.AddMove({5, 0, CQDMRegion_Win32()});
    CHECK(set.IsEmpty());

    // The area moves from 0 to 20, then to 40, and back.
    set.AddMove({20, 0, region(20, 30)});
    set.AddMove({20, 0, region(40, 50)});
    REQUIRE(set.GetMoves().size() == 2);
    CHECK((set.GetMoves()[1].x == 40 && set.GetMoves()[1].region == region(40, 50)));
    set.AddMove({-40, 0, region(0, 10)});
    CHECK(set.GetTotalRegion().GetRectCount() == 2);

    CQDMRegionSet other;
    other.changed = region(60, 65);
    set.AddSet(other);
    set.AddMove({10, 0, region(70, 80)});
    CHECK(set.changed.GetRectCount() == 2);
    CHECK(set.GetTotalRegion().GetBounds() == CQDMRect(20, 0, 80, 10));

    // What moves into the picture from outside counts as changed.
    const auto inside = set.InScope({CQDMRect(25, 0, 100, 10), nullptr});
    CHECK(inside.GetTotalRegion().GetBounds() == CQDMRect(0, 0, 55, 10));
    CHECK(inside.changed.GetBounds().left == 0);
}
