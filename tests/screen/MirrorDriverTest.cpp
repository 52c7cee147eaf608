// Plays a display driver that keeps a copy of the screen.
#include <catch2/catch.hpp>
#include <utility>

#include "screen/server/ScreenServer.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ScreenSession.h"
#include "support/TestMachine.h"

using namespace std::chrono_literals;

namespace {

struct Driver {
    std::uint32_t colour = 0;
    CQDMRegion_Win32 changed;
    CQDMMove move;
    bool isBroken = false;
    int starts = 0;
};

class Agent final : public IQDMMirrorDriverAgent {
public:
    explicit Agent(Driver& driver) : _driver(driver) { ++_driver.starts; }

    bool GetChangeFlagsAndRects(CQDMScreenUpdate& changes) override {
        changes.changes.changed.Union(std::exchange(_driver.changed, {}));
        return !std::exchange(_driver.isBroken, false);
    }
    bool GetImageAndMoves(CQDMImageBuffer& image, const CQDMRect& monitor, const CQDMRect& rect,
                          CQDMRegionSet& moves) override {
        for (LONG y = rect.top; y < rect.bottom; ++y) {
            for (LONG x = rect.left; x < rect.right; ++x)
                pixel(image, x - monitor.left, y - monitor.top) = _driver.colour;
        }
        moves.AddMove(std::exchange(_driver.move, {}));
        return true;
    }

    static std::uint32_t& pixel(CQDMImageBuffer& image, LONG x, LONG y) {
        return reinterpret_cast<std::uint32_t&>(image.GetData()[image.GetImageInfo().GetOffset(x, y)]);
    }

private:
    Driver& _driver;
};

class NoWindow final : public IQDMWindowFilter {
public:
    bool AddFilteredWindows(CQDMWindows&) const override { return true; }
};

} // namespace

TEST_CASE("A driver that has a copy of the screen gives the pictures and what is new in them") {
    const TestMachine machine;
    const MachineScreen display("800x600");
    Driver driver;
    driver.colour = 0x102030;
    CQDMScreenServer server([&] { return std::make_unique<Agent>(driver); });
    const auto screen = server.CreateScreen();
    DWORD providers = QDMMirrorDriverProvider | QDMWindowMsgProvider;
    REQUIRE(screen->Start(providers, QDMGrabber::BitBlt) == QDMSuccess);
    REQUIRE(screen->SetCaptureScope({QDMGetPrimaryMonitor(), nullptr}) == QDMSuccess);
    const auto next = [&] {
        CQDMFrame frame;
        REQUIRE(screen->GetNextFrame(frame) == QDMSuccess);
        screen->ReleaseFrame();
        return frame;
    };

    auto frame = next();
    CHECK(screen->GetSubscribedProviders() == providers);
    CHECK(frame.flags == CQDMFrame::Recreated);
    CHECK(frame.changes.changed.GetBounds() == CQDMRect(0, 0, 800, 600));
    CHECK(Agent::pixel(*frame.image, 799, 599) == 0x102030);
    CHECK(next().changes.IsEmpty());

    const CQDMRegion_Win32 place(CQDMRect(10, 20, 30, 40));
    driver = {0x405060, place, {5, 0, place}};
    frame = next();
    CHECK(frame.changes.changed == place);
    REQUIRE(frame.changes.GetMoves().size() == 1);
    CHECK(frame.changes.GetMoves()[0].region == place);
    CHECK(Agent::pixel(*frame.image, 29, 39) == 0x405060);
    CHECK(Agent::pixel(*frame.image, 30, 39) == 0x102030);

    // After a failure of the driver, everything may have changed.
    driver.isBroken = true;
    CHECK(next().changes.changed.GetBounds() == CQDMRect(0, 0, 800, 600));
    CHECK(driver.starts == 1);

    runOnHost("xrandr --newmode small 25 640 656 752 800 480 490 492 525; xrandr --addmode screen small");
    runOnHost("xrandr --output screen --mode small");
    CHECK(Installation::waitFor([&] {
        frame = next();
        return frame.changes.GetTotalRegion().GetBounds() == CQDMRect(0, 0, 640, 480) && driver.starts == 2;
    }));

    // The driver can't hide windows, so it is not used with a filter.
    NoWindow filter;
    REQUIRE(screen->SetCaptureScope({QDMGetPrimaryMonitor(), &filter}) == QDMSuccess);
    CHECK(Agent::pixel(*next().image, 0, 0) != 0x405060);
}

TEST_CASE("A listener also gets the last of many quick events") {
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<std::chrono::steady_clock::time_point> calls;
    const auto waitFor = [&](std::size_t count) {
        std::unique_lock lock(mutex);
        return changed.wait_for(lock, 10s, [&] { return calls.size() >= count; });
    };
    const auto remember = [&] {
        const std::lock_guard lock(mutex);
        calls.push_back(std::chrono::steady_clock::now());
        changed.notify_all();
    };
    const int patient = 0, regular = 0;
    CQDMEventDispatcher events;
    events.Register(EventTypeResolutionChange, &patient, remember, 0ms, 50ms);
    events.Register(EventTypeResolutionChange, &patient, remember);
    events.Post(EventTypeResolutionChange);
    REQUIRE(waitFor(1));
    events.Post(EventTypeResolutionChange);
    events.Post(EventTypeResolutionChange);
    REQUIRE(waitFor(2));
    CHECK(calls[1] - calls[0] > 45ms);
    events.Unregister(EventTypeResolutionChange, &patient);
    events.Post(EventTypeResolutionChange);
    events.Register(EventTypeResolutionChange, &regular, remember, 5ms);
    CHECK(waitFor(4));
    events.Unregister(EventTypeResolutionChange, &regular);
}
