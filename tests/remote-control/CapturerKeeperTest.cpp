/*
 * Checks how CapturerKeeper replaces a screen capturer when the monitors change, and how it
 * retries when none can be made. Keeping is both the keeper's owner and the source of its
 * capturers: a test sets the result and the monitors of the next attempt, and the keeper's calls
 * are collected as one string. Delays belong to a ManualTaskQueue and pass only when a test
 * advances it. Capturers are made and destroyed with the help of other threads, so the helpers
 * also wait in real time.
 */
#include "remote-control/CapturerKeeper.h"

#include <atomic>
#include <catch2/catch.hpp>

#include "common/logging/Logger.h"
#include "common/params/JsonFileParams.h"
#include "common/params/Parameters.h"
#include "platform/machine/SessionChanges.h"
#include "support/Installation.h"
#include "support/ManualTaskQueue.h"
#include "support/TestMachine.h"

using interprocess::ipcmessages::FatalError;
using ResultCode = rc::IScreenCapturer::ResultCode;

namespace {

const rc::MonitorInfo left{1, "left", {0, 0, 800, 600}, true, false};
const rc::MonitorInfo right{2, "right", {800, 0, 1600, 600}, false, false};

// Only the monitor list and the selection do something here; the other methods report success or
// do nothing. The counter of living capturers is atomic because the destructor can run on another
// thread.
class PlayedCapturer final : public rc::IScreenCapturer {
public:
    PlayedCapturer(std::vector<rc::MonitorInfo> monitors, std::atomic<int>& alive) : _alive(alive) {
        _list.monitors = std::move(monitors);
        ++_alive;
    }
    ~PlayedCapturer() override { --_alive; }

    rc::MonitorList getMonitorList() const override { return _list; }
    bool selectMonitor(std::int32_t id) override {
        // An unknown number leaves the selection as it was.
        if (!_list.find(id)) return false;
        _list.selectedMonitorId = id;
        return true;
    }
    std::int32_t getSelectedMonitorId() const override { return _list.selectedMonitorId; }
    ResultCode init() override { return ResultCode::Success; }
    std::vector<rc::ScreenSharingRect> getScreenSharingRects() const override { return {}; }
    void setFilteredWindows(const std::vector<HWND>&) override {}
    bool startCapturing() override { return true; }
    bool stopCapturing() override { return true; }
    void pauseCapturing() override {}
    void simulateError() override {}
    void OnVideoFrameSinkChange(qdmmedialib::IVideoFrameSink*) override {}

private:
    std::atomic<int>& _alive;
    rc::MonitorList _list;
};

// A CapturerKeeper whose capturers have the results that the test sets.
class Keeping final : public rc::CapturerKeeper::Owner {
public:
    // Started here rather than by the tests, when all members exist. Each test therefore begins
    // with a first attempt under way and reads its "shows left. " first.
    Keeping() { keeper.start(); }
    ~Keeping() override {
        // The queue is finished before the keeper ends. The wait comes last, because a capturer's
        // destructor still writes to alive, which is a member of this object.
        queue.finish([] {}, true);
        keeper.end();
        // The capturer ends on another thread.
        Installation::waitFor([&] { return alive == 0; });
    }

    // Waits for the end of the latest attempt, and returns the events.
    std::string happened() {
        // An attempt is over when there is a capturer or when a delayed task, such as the next
        // try, is waiting. While neither is true, the attempt is still running on another thread.
        REQUIRE(Installation::waitFor([&] {
            queue.settle();
            return keeper.capturer() || queue.nextDelay() > 0;
        }));
        // The events are handed out once, so each call returns only what is new since the last
        // one.
        return std::exchange(_events, {});
    }
    std::string happenedAfter(std::int64_t milliseconds) {
        queue.advance(milliseconds);
        return happened();
    }

    void onCapturerReady(rc::IScreenCapturer& capturer) override {
        // The selected number must be in the list by now, so the keeper has to choose a monitor
        // before it calls this.
        _events += "shows " + capturer.getMonitorList().find(capturer.getSelectedMonitorId())->name + ". ";
    }
    void onCapturerEnds() override { _events += "ends. "; }
    void reportCaptureFailure(FatalError::RequiredAction action, const char* message) override {
        // A failure reads "message Restart. " when a restart is asked for, and the message with a
        // single space when it is not.
        _events += message;
        _events += action == FatalError::RequiredAction::Restart ? " Restart. " : " ";
    }

    const TestMachine machine;
    common::JsonFileParams params{(machine.folder() / "params.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite};
    // The test only changes these values between two attempts.
    ResultCode result = ResultCode::Success;
    std::vector<rc::MonitorInfo> monitors{left, right};
    // Runs after the next capturer has read the monitors, and before its use.
    std::function<void()> meanwhile;
    // Gets one entry for each attempt, so its size also counts the attempts.
    std::vector<bool> fallbacks;
    std::atomic<int> alive = 0;

    // The keeper holds on to the queue, the logger and the metrics, so they are declared before it
    // and destroyed after it.
    ManualTaskQueue queue;
    common::Logger logger{"Test"};
    common::metrics::LocalSocketMetricsCollector metrics{logger};
    rc::CapturerKeeper keeper{
        *this, params, queue, logger, metrics, [this](bool useFallback, const auto& onError) {
            fallbacks.push_back(useFallback);
            // A failed attempt reports its code first and then returns no capturer.
            if (result != ResultCode::Success) onError(result);
            auto capturer =
                result == ResultCode::Success ? std::make_unique<PlayedCapturer>(monitors, alive) : nullptr;
            // Emptied before it is called, so it runs for one attempt only. The outcome of this
            // attempt is already fixed, and what the function changes applies to the next one.
            if (const auto happens = std::exchange(meanwhile, nullptr)) happens();
            return capturer;
        }};

private:
    std::string _events;
};

} // namespace

TEST_CASE("The next capturer shows the monitor that was chosen, under whatever number it has") {
    Keeping keeping;
    CHECK(keeping.happened() == "shows left. ");
    CHECK_FALSE(keeping.keeper.selectMonitor(7));
    CHECK(keeping.keeper.selectMonitor(2));
    CHECK(keeping.params.getInt(param::SelectedMonitorId, -1) == 2);

    // The system reports one change of the monitors several times.
    keeping.monitors = {left, right};
    // Now left has number 2 and right has number 1. A keeper that remembered only the number 2
    // would show left.
    std::swap(keeping.monitors[0].id, keeping.monitors[1].id);
    keeping.keeper.onDisplayChanged();
    keeping.keeper.onDisplayChanged();
    keeping.keeper.reinitScreenCapture();
    // The three requests share one attempt, due after 1000 ms. At 999 ms the old capturer is
    // already gone and no new one exists, and one more millisecond brings the new one.
    keeping.queue.advance(999);
    CHECK(keeping.keeper.capturer() == nullptr);
    CHECK(keeping.happenedAfter(1) == "ends. shows right. ");
    CHECK(keeping.keeper.selectedMonitor()->id == 1);

    keeping.keeper.reinitScreenCapture();
    CHECK(keeping.happenedAfter(1000) == "ends. shows right. ");
    // The entries stand for the start, the attempt shared by the display changes and the reinit,
    // and the reinit alone. Only the last one asks for the fallback.
    CHECK(keeping.fallbacks == std::vector{false, false, true});

    // The selected monitor is unplugged, and comes back.
    keeping.monitors = {left};
    // Showing left is a stopgap that does not overwrite the choice, so right is shown again as
    // soon as it is back.
    keeping.keeper.onDisplayChanged();
    CHECK(keeping.happenedAfter(1000) == "ends. shows left. ");
    keeping.monitors = {left, right};
    keeping.keeper.onDisplayChanged();
    CHECK(keeping.happenedAfter(1000) == "ends. shows right. ");
    // Replaced capturers are destroyed on another thread, hence the wait until only the current
    // one is left.
    CHECK(Installation::waitFor([&] { return keeping.alive == 1; }));
}

TEST_CASE("Monitors that change while a capturer is being made are not missed") {
    Keeping keeping;
    CHECK(keeping.happened() == "shows left. ");
    CHECK(keeping.keeper.selectMonitor(2));
    keeping.monitors = {left};
    // The attempt has read a list with left alone when right comes back. Its capturer is shown and
    // ended again at once, and the next attempt, 1000 ms later, finds right.
    keeping.meanwhile = [&] {
        keeping.monitors = {left, right};
        keeping.keeper.onDisplayChanged();
    };
    keeping.keeper.onDisplayChanged();
    CHECK(keeping.happenedAfter(1000) == "ends. shows left. ends. ");
    CHECK(keeping.happenedAfter(1000) == "shows right. ");
    // The change is dealt with by one further attempt, after which the keeper rests.
    CHECK(keeping.happenedAfter(1000) == "");
}

TEST_CASE("A screen without a picture is reported once, and tried until there is one") {
    Keeping keeping;
    CHECK(keeping.happened() == "shows left. ");
    keeping.result = ResultCode::DeviceFailed;
    keeping.keeper.onDisplayChanged();
    // The first message comes from the failed capturer, the second from the display change that
    // caused the attempt.
    CHECK(
        keeping.happenedAfter(1000) ==
        "ends. Unable to initialize screen capturer! Restart. Fatal error while changing display! Restart. ");
    for (int attempt = 0; attempt < 3; ++attempt) CHECK(keeping.happenedAfter(10'000) == "");
    // One start, one failed change and three silent retries, 10,000 ms apart, make five attempts.
    CHECK(keeping.fallbacks.size() == 5);
    keeping.result = ResultCode::Success;
    CHECK(keeping.happenedAfter(10'000) == "shows left. ");

    // When all monitors are off, a restart would not help.
    keeping.result = ResultCode::NoMonitors;
    keeping.keeper.onDisplayChanged();
    CHECK(keeping.happenedAfter(1000) ==
          "ends. Unable to initialize screen capturer! Fatal error while changing display! ");
    keeping.result = ResultCode::Success;
    CHECK(keeping.happenedAfter(10'000) == "shows left. ");
    // The same is true when the monitors disappear during an attempt.
    keeping.result = ResultCode::CaptureNotStarted;
    keeping.meanwhile = [&] {
        keeping.result = ResultCode::Success;
        keeping.keeper.onDisplayChanged();
    };
    keeping.keeper.onDisplayChanged();
    CHECK(keeping.happenedAfter(1000) == "ends. ");
    CHECK(keeping.happenedAfter(1000) == "shows left. ");

    // There are no attempts while the computer is locked.
    const auto console = WTSGetActiveConsoleSessionId();
    REQUIRE(platform::lockSession(console));
    keeping.result = ResultCode::DuplicationAccessDenied;
    keeping.keeper.onDisplayChanged();
    CHECK(
        keeping.happenedAfter(1000) ==
        "ends. Create desktop duplication access denied. Fatal error while changing display, access denied ");
    const auto attempts = keeping.fallbacks.size();
    // In this time three retries of 10,000 ms would fit, so the unchanged count shows that they
    // are suspended and not merely silent.
    CHECK(keeping.happenedAfter(30'000) == "");
    CHECK(keeping.fallbacks.size() == attempts);
    REQUIRE(platform::unlockSession(console));
    keeping.result = ResultCode::Success;
    // Unlocking brings the next attempt within 1000 ms, without a display change.
    CHECK(keeping.happenedAfter(1000) == "shows left. ");
}

TEST_CASE("A remote control that starts without a picture says it in one line") {
    Keeping keeping;
    CHECK(keeping.happened() == "shows left. ");
    keeping.result = ResultCode::UnsupportedColorDepth;
    // A start ends the running capturer and tries at once, without advancing the queue. No display
    // change is involved, so the second message seen in the other tests is absent.
    keeping.keeper.start();
    CHECK(keeping.happened() == "ends. Unsupported Color Depth. Supported: 16 bit or 32 bit! Restart. ");
}
