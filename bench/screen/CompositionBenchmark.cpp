// Measures a picture of 1920 x 1080 that is composed from the single windows on the screen, compared with a
// bare loop in which the X server composes the same windows.

#include <benchmark/benchmark.h>
#include <xcb/composite.h>

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "bench/Median.h"
#include "platform/desktop/Composition.h"
#include "screen/server/IQDMScreenServer.h"
#include "support/MachineScreen.h"
#include "support/TestMachine.h"

namespace {

using Clock = std::chrono::steady_clock;

// The windows are smaller than the screen, so they overlap only in part. Both the server under
// test and the bare loop have to compose many pieces.
constexpr int screenWidth = 1920, screenHeight = 1080;
constexpr int windowWidth = 640, windowHeight = 480;

// Plain windows all over the screen, as long as this object exists.
class Windows {
public:
    // Creates and maps the windows in index order. The X server puts each new window above its
    // siblings, so a higher index lies in front.
    explicit Windows(int count) {
        auto* const connection = _screen.connection();
        for (int i = 0; i < count; ++i) {
            const auto window = all.emplace_back(xcb_generate_id(connection));
            // The values follow the order of the mask bits: first the background pixel, then
            // override-redirect. The 1 keeps a window manager from moving or framing the windows,
            // so x(i) and y(i) stay true.
            const std::uint32_t values[] = {0x102030U + 0x050301U * static_cast<std::uint32_t>(i), 1};
            xcb_create_window(connection, XCB_COPY_FROM_PARENT, window, _screen.root(), x(i), y(i),
                              windowWidth, windowHeight, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                              XCB_COPY_FROM_PARENT, XCB_CW_BACK_PIXEL | XCB_CW_OVERRIDE_REDIRECT, values);
            xcb_map_window(connection, window);
        }
        // Waits for a reply, which comes only after the X server has handled all earlier requests
        // of this connection. Without it, other connections could look for windows that do not
        // exist yet.
        platform::XcbReply<xcb_get_input_focus_reply_t>(
            xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr));
    }

    // The remainder keeps each window wholly on the screen. For i = 14, x is 1358 % 1280 = 78 and
    // y is 854 % 600 = 254. The largest x is 1279, and 1279 + 640 still fits into 1920.
    static std::int16_t x(int i) { return static_cast<std::int16_t>(i * 97 % (screenWidth - windowWidth)); }
    static std::int16_t y(int i) { return static_cast<std::int16_t>(i * 61 % (screenHeight - windowHeight)); }

    // The index of a window is also the argument for x() and y(), so the order must stay as
    // created.
    std::vector<xcb_window_t> all;

private:
    const platform::Screen _screen;
};

// The minimum: the X server draws each window, and the result is read and copied once.
class BareComposer {
public:
    // Keeps only a reference, so the windows must outlive the composer.
    explicit BareComposer(const Windows& windows) : _windows(windows) {}

    void compose() {
        // Held until the function ends, so it also covers the copy out of the surface's pixels.
        const auto lock = _composition->take();
        auto* const connection = _composition->screen().connection();
        _composition->clear(_surface.picture, 0, 0, screenWidth, screenHeight);
        for (int i = 0; i < static_cast<int>(_windows.all.size()); ++i) {
            const auto pixmap = xcb_generate_id(connection), picture = xcb_generate_id(connection);
            // Composite names the off-screen pixels only of a window that is redirected and
            // visible, so the windows must be mapped before the first call.
            xcb_composite_name_window_pixmap(connection, _windows.all[static_cast<std::size_t>(i)], pixmap);
            xcb_render_create_picture(connection, picture, pixmap, _composition->screenFormat(), 0, nullptr);
            // Replaces the pixels without blending. Going through the windows from the lowest to
            // the highest therefore gives the right overlaps.
            xcb_render_composite(connection, XCB_RENDER_PICT_OP_SRC, picture, XCB_NONE, _surface.picture, 0,
                                 0, 0, 0, Windows::x(i), Windows::y(i), windowWidth, windowHeight);
            // The X server works through requests in order, so the drawing is done before these
            // take effect. Without them, 200 pictures of 50 windows would leave 10,000 pixmaps
            // behind.
            xcb_render_free_picture(connection, picture);
            xcb_free_pixmap(connection, pixmap);
        }
        const auto* const pixels = _surface.fetch(0, 0, screenWidth, screenHeight);
        // A picture that failed would look like a fast one, so it ends the program.
        if (!pixels) std::abort();
        std::memcpy(_copy.data(), pixels, _copy.size());
        benchmark::DoNotOptimize(_copy.data());
    }

private:
    const Windows& _windows;
    const std::shared_ptr<platform::Composition> _composition = platform::Composition::open();
    // Built from _composition, which must therefore be declared first.
    platform::Surface _surface{_composition, screenWidth, screenHeight};
    std::vector<char> _copy = std::vector<char>(4 * screenWidth * screenHeight);
};

template <typename Work>
double milliseconds(const Work& work) {
    const auto start = Clock::now();
    work();
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

void compose(benchmark::State& state) {
    const TestMachine machine;
    const MachineScreen display("1920x1080");
    const Windows windows(static_cast<int>(state.range(0)));
    BareComposer bare(windows);
    const std::unique_ptr<IQDMScreenServer, decltype(&DestroyScreenServer)> server(CreateScreenServer(),
                                                                                   &DestroyScreenServer);
    if (!server) return state.SkipWithError("no screen server");
    const auto screen = server->CreateScreen();
    DWORD providers = QDMFullscreenUpdatedProvider;
    screen->Start(providers, QDMGrabber::MegaGrabber);
    screen->SetCaptureScope({QDMGetPrimaryMonitor(), nullptr});
    const auto take = [&] {
        CQDMFrame frame;
        // The windows never change, so this demands that the server reports changes all the same.
        // A picture without any would cost little and spoil the median.
        if (screen->GetNextFrame(frame) != QDMSuccess || frame.changes.IsEmpty()) std::abort();
        screen->ReleaseFrame();
    };
    // The first picture may include work that happens once, so it is taken before the measurement.
    take();
    for (auto _ : state) {
        std::vector<double> ours, least;
        // Measures both in turns, so that other load on the computer affects both.
        for (int i = 0; i < 200; ++i) {
            ours.push_back(milliseconds(take));
            least.push_back(milliseconds([&] { bare.compose(); }));
        }
        state.counters["ms"] = median(ours);
        state.counters["bare ms"] = median(least);
        // Divides the two medians, so a single slow round on either side hardly matters.
        state.counters["times bare"] = median(ours) / median(least);
    }
}
BENCHMARK(compose)->Arg(10)->Arg(50)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
