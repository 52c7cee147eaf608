// Measures how soon a technician sees a page that appears at once, on good and bad lines, with real
// processes, a screen of 1920 x 1080 and a real browser.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "Landscape.h"
#include "ScrollingText.h"
#include "bench/Median.h"
#include "platform/desktop/Screen.h"
#include "support/Activity.h"
#include "support/MediaLine.h"
#include "support/ScreenSession.h"

using namespace std::chrono_literals;

namespace {

constexpr auto screenSize = "1920x1080";
constexpr int filmLength = 24;

// A page of small text that covers the whole screen. It can be shown and hidden.
class TextPage {
public:
    TextPage() {
        std::system(
            "exec xterm -geometry 318x83+0+0 -e 'cut -c1-75 /usr/share/common-licenses/GPL-3 | "
            "paste -d \" \" - - | head -82; sleep 2' 2> /dev/null & sleep 1.5");
        auto* const connection = _screen.connection();
        const auto pixmap = xcb_generate_id(connection), context = xcb_generate_id(connection);
        xcb_create_pixmap(connection, _screen.screen().root_depth, pixmap, _screen.root(), 1920, 1080);
        const std::uint32_t inferiors = XCB_SUBWINDOW_MODE_INCLUDE_INFERIORS;
        xcb_create_gc(connection, context, pixmap, XCB_GC_SUBWINDOW_MODE, &inferiors);
        xcb_copy_area(connection, _screen.root(), pixmap, context, 0, 0, 0, 0, 1920, 1080);
        const std::uint32_t values[] = {pixmap, 1};
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, _window, _screen.root(), 0, 0, 1920, 1080, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT,
                          XCB_CW_BACK_PIXMAP | XCB_CW_OVERRIDE_REDIRECT, values);
        xcb_flush(connection);
        std::this_thread::sleep_for(2s);
    }

    void show(bool isShown) {
        if (isShown) {
            xcb_map_window(_screen.connection(), _window);
        } else {
            xcb_unmap_window(_screen.connection(), _window);
        }
        xcb_flush(_screen.connection());
    }

private:
    const platform::Screen _screen;
    const xcb_window_t _window = xcb_generate_id(_screen.connection());
};

// The technician's page, connected over a slow line. It knows how the sharp text looks, and compares each
// picture with it.
class Technician {
public:
    Technician(const ScreenSession& session, TextPage& text) : _page(session.backend), _text(text) {
        const auto& browser = _page.browser();
        browser.waitFor("document.querySelector('#screen video').videoWidth === 1920");
        connect();
        browser.waitFor(R"((() => {
            // Compares a strip from top to bottom, since the page may arrive in parts.
            const canvas = new OffscreenCanvas(240, 1000).getContext('2d', {willReadFrequently: true});
            window.sample = () => {
                canvas.drawImage(document.querySelector('#screen video'), 100, 40, 240, 1000, 0, 0, 240, 1000);
                return canvas.getImageData(0, 0, 240, 1000).data.filter((value, i) => i % 4 === 1);
            };
            window.difference = (one, other) => one.reduce((sum, value, i) => sum + Math.abs(value - other[i]), 0);
            // Notes when the text can be recognised, and when it is sharp.
            window.watch = () => {
                window.seen = [];
                (function next() {
                    const blur = difference(sample(), text) / difference(empty, text);
                    if (blur < 0.6) seen[0] ??= Date.now();
                    if (blur < 0.2) seen[1] ??= Date.now();
                    if (!seen[1]) requestAnimationFrame(next);
                })();
            };
            return true;
        })())");
        std::this_thread::sleep_for(5s);
        browser.waitFor("(window.empty = sample(), true)");
        _text.show(true);
        std::this_thread::sleep_for(6s);
        browser.waitFor("(window.text = sample(), true)");
        _text.show(false);
        std::this_thread::sleep_for(6s);
    }

    // Connects again, with the present speed of the line.
    void connect() {
        const auto& browser = _page.browser();
        _line.lead(browser);
        browser.waitFor(
            "(import('/page/screen.js').then(({media}) => (window.media = media, media.offer())), true)");
        _line.join(browser);
        browser.waitFor("media.connection.connectionState === 'connected'");
    }

    struct Times {
        double recognised;
        double sharp;
    };
    // Shows the text, and returns the seconds until it is visible in the browser.
    Times showPage() {
        // Waits until the browser has the former picture.
        waitFor("difference(sample(), empty) < difference(empty, text) / 5");
        watch();
        const auto start = now();
        _text.show(true);
        return waitForPage(start);
    }
    void watch() const { _page.browser().waitFor("(watch(), true)"); }
    Times waitForPage(double start) const {
        const auto since = [&](double time) { return time == never ? never : (time - start) / 1000; };
        const double recognised = since(waitFor("seen[0]"));
        return {recognised, since(waitFor("seen[1]"))};
    }
    static double now() {
        return std::chrono::duration<double, std::milli>(std::chrono::system_clock::now().time_since_epoch())
            .count();
    }

    MediaLine& line() { return _line; }
    const Browser& browser() const { return _page.browser(); }

private:
    static constexpr double never = 99;

    double waitFor(const std::string& what) const {
        try {
            return std::stod(_page.browser().waitFor("Number(" + what + ")"));
        } catch (const std::runtime_error&) {
            return never;
        }
    }

    MediaLine _line;
    const ScreenPage _page;
    TextPage& _text;
};

// The argument is the speed of the line in kbit/s. 0 means no limit.
void newPage(benchmark::State& state) {
    const ScreenSession session(screenSize);
    TextPage text;
    Technician technician(session, text);
    technician.line().setRate(static_cast<int>(state.range(0)));
    if (state.range(0) != 0) {
        // Connects again, so that the client does not know the line as a fast one.
        technician.connect();
        std::this_thread::sleep_for(10s);
    }
    for (auto _ : state) {
        std::vector<double> recognised, sharp;
        // The codec for slow lines recognises a page that it has sent before, so show only one.
        const int pages = state.range(0) == 0 ? 5 : 1;
        for (int i = 0; i < pages; ++i) {
            const auto times = technician.showPage();
            recognised.push_back(times.recognised);
            sharp.push_back(times.sharp);
            text.show(false);
            std::this_thread::sleep_for(5s);
        }
        state.counters["recognised_s"] = median(recognised);
        state.counters["sharp_s"] = median(sharp);
    }
}
BENCHMARK(newPage)->Arg(0)->Arg(150)->Arg(500)->Iterations(1)->Unit(benchmark::kSecond);

// A page appears while the line is down. After that, the screen does not change.
void gap(benchmark::State& state) {
    const ScreenSession session(screenSize);
    TextPage text;
    Technician technician(session, text);
    for (auto _ : state) {
        std::vector<double> times;
        // Two of these gaps end just after the browser's request for a whole picture was lost.
        for (const auto length : {1000ms, 2000ms, 3400ms, 6200ms}) {
            technician.watch();
            technician.line().setDead(true);
            text.show(true);
            std::this_thread::sleep_for(length);
            const auto start = Technician::now();
            technician.line().setDead(false);
            times.push_back(technician.waitForPage(start).sharp);
            text.show(false);
            std::this_thread::sleep_for(8s);
        }
        state.counters["longest_s"] = *std::max_element(times.begin(), times.end());
    }
}
BENCHMARK(gap)->Iterations(1)->Unit(benchmark::kSecond);

// Waves that move all over the screen.
std::uint32_t waveAt(int picture, int x, int y) {
    static const auto waves = [] {
        std::array<std::uint32_t, 1024> all{};
        for (std::size_t i = 0; i < all.size(); ++i) {
            all[i] = static_cast<std::uint32_t>(64 + 60 * std::sin(static_cast<double>(i) * 2 * M_PI / 1024));
        }
        return all;
    }();
    const int shift = picture * 1024 / filmLength;
    const auto wave = [](int at) { return waves[static_cast<unsigned>(at) % waves.size()]; };
    return (wave(2 * x + shift) + wave(3 * y + shift)) << 16 |
           (wave(5 * x + shift) + wave(7 * y - shift)) << 8 | (wave(x + y + shift) + wave(x - y - shift));
}

void film(benchmark::State& state) {
    const ScreenSession session(screenSize);
    const ScreenPage page(session.backend);
    const auto& browser = page.browser();
    browser.waitFor("document.querySelector('#screen video').videoWidth === 1920");
    browser.waitFor(R"((import('/page/screen.js').then(({media}) => setInterval(async () => {
        for (const part of (await media.connection.getStats()).values()) {
            if (part.type === 'inbound-rtp') window.decoded = part.framesDecoded;
        }
    }, 50)), true))");
    const Film film({0, 0, 1920, 1080}, filmLength, waveAt);
    std::this_thread::sleep_for(8s);
    for (auto _ : state) {
        const auto seen = [&] { return std::stod(browser.waitFor("window.decoded")); };
        const double before = seen(), start = Technician::now();
        const double corePercent = watchActivity(10s).total().corePercent;
        const double pictures = seen() - before, time = Technician::now() - start;
        state.counters["ms_between"] = time / pictures;
        state.counters["ms_of_processor"] = time * corePercent / 100 / pictures;
    }
}
BENCHMARK(film)->Iterations(1)->Unit(benchmark::kSecond);

// A small film in front of a page. The first argument is the speed of the line in kbit/s. With 1 as the
// second, the page scrolls.
void filmOnLine(benchmark::State& state) {
    const ScreenSession session(screenSize);
    MediaLine line;
    const ScreenPage page(session.backend);
    const auto& browser = page.browser();
    browser.waitFor("document.querySelector('#screen video').videoWidth === 1920");
    line.lead(browser);
    browser.waitFor(
        "(import('/page/screen.js').then(({media}) => (window.media = media, media.offer())), true)");
    line.join(browser);
    line.setRate(static_cast<int>(state.range(0)));
    browser.waitFor(R"((setInterval(async () => {
        for (const part of (await media.connection.getStats()).values()) {
            if (part.type !== 'inbound-rtp') continue;
            window.decoded = part.framesDecoded;
            window.frozen = part.totalFreezesDuration;
            window.received = part.bytesReceived;
        }
    }, 50), true))");
    const Terminal text("318x83+0+0", state.range(1) == 0
                                          ? "head -80 /usr/share/common-licenses/GPL-3; sleep 1000"
                                          : "while :; do while read -r line; do echo \"$line $line $line\"; "
                                            "i=$((i + 1)); [ $((i % 8)) = 0 ] && sleep 0.15; done "
                                            "< /usr/share/common-licenses/GPL-3; done");
    std::this_thread::sleep_for(1s);
    const Film film({640, 360, 640, 360}, Landscape::filmLength, Landscape());
    std::this_thread::sleep_for(8s);
    for (auto _ : state) {
        const auto read = [&](const char* what) {
            return std::stod(browser.waitFor(std::string("String(window.") + what + ")").substr(1));
        };
        const double pictures = read("decoded"), frozen = read("frozen"), bytes = read("received"),
                     start = Technician::now();
        std::this_thread::sleep_for(15s);
        const double seconds = (Technician::now() - start) / 1000;
        state.counters["ms_between"] = seconds * 1000 / (read("decoded") - pictures);
        state.counters["frozen_percent"] = (read("frozen") - frozen) / seconds * 100;
        state.counters["kilobytes"] = (read("received") - bytes) / 1000 / seconds;
    }
}
BENCHMARK(filmOnLine)->ArgsProduct({{4000, 8000, 20000}, {0, 1}})->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
