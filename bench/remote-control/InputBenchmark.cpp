// Measures the cost of playing the technician's mouse and keys, compared with bare requests to the X server,
// and the cost of the customer's own mouse movements meanwhile. On a busy computer, start it with `chrt -f
// 5`.

#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <unistd.h>
#include <xcb/xinput.h>
#include <xcb/xtest.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <thread>
#include <vector>

#include "common/tasks/ITaskQueue.h"
#include "platform/desktop/Screen.h"
#include "remote-control/UserInputApplier.h"
#include "support/CustomerHand.h"
#include "support/ForkedProcess.h"
#include "support/MachineScreen.h"
#include "support/ManualTaskQueue.h"
#include "support/TestMachine.h"

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;
namespace datachannel = rc::datachannel;

double millisecondsSince(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Another program on the customer's screen. It gets all events, and can also play some without the client.
class Program {
public:
    struct Event {
        std::uint8_t type;
        std::uint8_t detail;
        std::int16_t x, y;
    };

    Program() {
        auto* const connection = _screen.connection();
        if (!_screen.hasExtension(xcb_input_id) || !_screen.hasExtension(xcb_test_id))
            throw std::runtime_error("the screen has no such events");
        const std::uint32_t values[] = {1, XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE |
                                               XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE |
                                               XCB_EVENT_MASK_POINTER_MOTION};
        const auto window = xcb_generate_id(connection);
        // In front of all windows, without the window manager.
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, window, _screen.root(), 0, 0, 4000, 4000, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT,
                          XCB_CW_OVERRIDE_REDIRECT | XCB_CW_EVENT_MASK, values);
        xcb_map_window(connection, window);
        xcb_set_input_focus(connection, XCB_INPUT_FOCUS_POINTER_ROOT, window, XCB_CURRENT_TIME);
        finish();
    }

    Event next() const {
        while (true) {
            const platform::XcbReply<xcb_generic_event_t> event(xcb_wait_for_event(_screen.connection()));
            if (!event) throw std::runtime_error("the screen is gone");
            const std::uint8_t type = event->response_type & 0x7F;
            if (type < XCB_KEY_PRESS || type > XCB_MOTION_NOTIFY) continue;
            // All these events have the same first members.
            const auto& input = reinterpret_cast<const xcb_motion_notify_event_t&>(*event);
            return {type, type == XCB_MOTION_NOTIFY ? std::uint8_t{0} : input.detail, input.root_x,
                    input.root_y};
        }
    }

    void play(const Event& event) const {
        xcb_test_fake_input(_screen.connection(), event.type, event.detail, XCB_CURRENT_TIME, _screen.root(),
                            event.x, event.y, 0);
        xcb_flush(_screen.connection());
    }

private:
    void finish() const {
        platform::XcbReply<xcb_get_input_focus_reply_t>(xcb_get_input_focus_reply(
            _screen.connection(), xcb_get_input_focus(_screen.connection()), nullptr));
    }

    const platform::Screen _screen;
};

class Technician {
public:
    Technician() {
        applier.init(1, 0);
        applier.setScreenRects({{0, {0, 0, 1280, 800}}});
        applier.setShown(true);
    }

    void mouse(int action, int x, int y) {
        const auto share = [](int place, int size) {
            return (place + 0.5F) / static_cast<float>(size) * 2 - 1;
        };
        flatbuffers::FlatBufferBuilder builder;
        const auto position = datachannel::CreatePosition(builder, share(x, 1280), share(y, 800));
        say(builder, datachannel::InboundPayload::MouseEvent,
            datachannel::CreateMouseEvent(builder, static_cast<std::int8_t>(action), position).Union());
    }
    void key(bool isDown) {
        constexpr int a = 65;
        flatbuffers::FlatBufferBuilder builder;
        say(builder, datachannel::InboundPayload::KeyboardEvent,
            datachannel::CreateKeyboardEvent(builder, 4 + isDown, a, 'a').Union());
    }

private:
    void say(flatbuffers::FlatBufferBuilder& builder, datachannel::InboundPayload type,
             flatbuffers::Offset<void> payload) {
        builder.Finish(datachannel::CreateToCustomer(builder, type, payload));
        applier.onDataChannelMessage(
            *flatbuffers::GetRoot<datachannel::ToCustomer>(builder.GetBufferPointer()));
    }

    rc::UserInputApplier applier{std::make_unique<ManualTaskQueue>(), CreateTerminalInputServer()};
};

// The time from a message of the technician's page to the event in another program.
void delay(benchmark::State& state) {
    const TestMachine machine;
    const MachineScreen screen;
    const Program program;
    Technician technician;
    constexpr std::uint8_t keyA = 38;
    std::vector<double> ours, bare;
    const auto measure = [&](std::vector<double>& times, const auto& act) {
        const auto start = Clock::now();
        act();
        program.next();
        times.push_back(millisecondsSince(start));
        // No person types faster.
        std::this_thread::sleep_for(2ms);
    };
    for (auto _ : state) {
        for (int i = 0; i < 500; ++i) {
            const auto place = static_cast<std::int16_t>(100 + i % 2 * 100);
            measure(ours, [&] { technician.mouse(0, place, 100); });
            measure(ours, [&] { technician.key(true); });
            measure(ours, [&] { technician.key(false); });
            measure(bare, [&] { program.play({XCB_MOTION_NOTIFY, 0, place, 300}); });
            measure(bare, [&] { program.play({XCB_KEY_PRESS, keyA, 0, 0}); });
            measure(bare, [&] { program.play({XCB_KEY_RELEASE, keyA, 0, 0}); });
        }
    }
    const auto report = [&](const std::string& name, std::vector<double>& times) {
        std::sort(times.begin(), times.end());
        state.counters[name + "median ms"] = times[times.size() / 2];
        state.counters[name + "99% ms"] = times[times.size() * 99 / 100];
    };
    report("", ours);
    report("bare ", bare);
}
BENCHMARK(delay)->Iterations(1)->Unit(benchmark::kSecond);

// Plays 1,000 moves and clicks at once, compared with a bare loop that plays the events that the client did
// not merge.
void backlog(benchmark::State& state) {
    const TestMachine machine;
    const MachineScreen screen;
    const Program program;
    Technician technician;
    constexpr int count = 1000, perClick = 10;
    double ours = 0, bare = 0, longestWait = 0;
    std::size_t left = 0;
    for (auto _ : state) {
        std::vector<Program::Event> events;
        const auto awaitLast = [&] {
            for (int clicks = 0; clicks < count / perClick;) {
                events.push_back(program.next());
                clicks += events.back().type == XCB_BUTTON_RELEASE;
            }
        };
        const auto start = Clock::now();
        for (int i = 0; i < count; ++i) {
            const auto call = Clock::now();
            const int step = i % perClick;
            technician.mouse(step == perClick - 2 ? 1 : step == perClick - 1 ? 2 : 0, 100 + i, 200);
            longestWait = std::max(longestWait, millisecondsSince(call));
        }
        awaitLast();
        ours += millisecondsSince(start);

        const auto played = std::exchange(events, {});
        left += played.size();
        const auto bareStart = Clock::now();
        for (const auto& event : played) program.play(event);
        awaitLast();
        bare += millisecondsSince(bareStart);
    }
    const auto rounds = static_cast<double>(state.iterations());
    state.counters["ms"] = ours / rounds;
    state.counters["bare ms"] = bare / rounds;
    state.counters["times bare"] = ours / bare;
    state.counters["left"] = static_cast<double>(left) / rounds;
    state.counters["longest wait ms"] = longestWait;
}
BENCHMARK(backlog)->Iterations(20)->Unit(benchmark::kMillisecond);

// The customer moves the mouse a thousand times a second, and then rests.
void customersHand(benchmark::State& state) {
    const TestMachine machine;
    const MachineScreen screen;
    struct Use {
        double core, wakeUps;
    };
    const auto use = [] {
        constexpr auto duration = 5s;
        rusage before{}, after{};
        getrusage(RUSAGE_SELF, &before);
        std::this_thread::sleep_for(duration);
        getrusage(RUSAGE_SELF, &after);
        const auto seconds = [](const rusage& usage) {
            const auto of = [](const timeval& time) {
                return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
            };
            return of(usage.ru_utime) + of(usage.ru_stime);
        };
        return Use{(seconds(after) - seconds(before)) / duration.count() * 100,
                   static_cast<double>(after.ru_nvcsw - before.ru_nvcsw) / duration.count()};
    };
    ForkedProcess customer([](const ForkedProcess::Tell&) {
        const CustomerHand hand;
        for (auto next = Clock::now();; next += 1ms) {
            hand.moveMouse(next.time_since_epoch() / 1ms % 2 ? 1 : -1, 0);
            std::this_thread::sleep_until(next);
        }
        return 0;
    });
    const Technician technician;
    for (auto _ : state) {
        std::this_thread::sleep_for(1s);
        const auto [core, wakeUps] = use();
        state.counters["% of a core"] = core;
        state.counters["wake-ups/s"] = wakeUps;
        customer.signal(SIGKILL);
        customer.wait();
        std::this_thread::sleep_for(1s);
        state.counters["wake-ups/s at rest"] = use().wakeUps;
    }
}
BENCHMARK(customersHand)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
