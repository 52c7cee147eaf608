// Compares the client with x11vnc and noVNC, a well-known way to share a screen. Both show the same moving
// screen of 1920 x 1080 in the same browser, one after the other, with their default settings. The client's
// picture is compressed as a video and encrypted. The one of x11vnc is neither.

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "Landscape.h"
#include "ScrollingText.h"
#include "platform/desktop/Screen.h"
#include "support/Activity.h"
#include "support/ScreenSession.h"

using namespace std::chrono_literals;

namespace {

// A black or white square in the middle of the screen, in front of all windows.
class Signal {
public:
    Signal() {
        const std::uint32_t values[] = {_screen.screen().black_pixel, 1};
        xcb_create_window(_screen.connection(), XCB_COPY_FROM_PARENT, _window, _screen.root(), 928, 508, 64,
                          64, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT,
                          XCB_CW_BACK_PIXEL | XCB_CW_OVERRIDE_REDIRECT, values);
        xcb_map_window(_screen.connection(), _window);
        xcb_flush(_screen.connection());
    }

    void change() {
        _isWhite = !_isWhite;
        const auto& screen = _screen.screen();
        const std::uint32_t colour = _isWhite ? screen.white_pixel : screen.black_pixel;
        xcb_change_window_attributes(_screen.connection(), _window, XCB_CW_BACK_PIXEL, &colour);
        xcb_clear_area(_screen.connection(), false, _window, 0, 0, 0, 0);
        xcb_flush(_screen.connection());
    }

private:
    const platform::Screen _screen;
    const xcb_window_t _window = xcb_generate_id(_screen.connection());
    bool _isWhite = false;
};

struct Figures {
    // Processor time for each visible picture.
    double milliseconds;
    double pictures;
    double kilobytes;
    double delay;
};

// The processor time of all programs on the customer's side that work for the screen, including the X server.
double corePercent() {
    return watchActivity(8s, {"Xvfb", "x11vnc", "websockify"}).total().corePercent;
}

// Checks each picture that the browser paints for new text and for a change of the signal.
void watchPictures(const Browser& browser, const std::string& picture) {
    browser.waitFor(R"((() => {
        const picture = document.querySelector(')" +
                    picture + R"('), area = {x: 960, y: 540, width: 16, height: 128};
        const canvas = new OffscreenCanvas(area.width, area.height).getContext('2d', {willReadFrequently: true});
        const readPixels = async () => {
            if (picture.localName !== 'video') {
                canvas.drawImage(picture, -area.x, -area.y);
                return canvas.getImageData(0, 0, area.width, area.height).data;
            }
            // Drawing a video on a canvas takes far longer than showing it.
            const frame = new VideoFrame(picture), pixels = new Uint8Array(frame.allocationSize({rect: area}));
            await frame.copyTo(pixels, {rect: area});
            frame.close();
            return pixels;
        };
        let isWhite, text = [];
        window.changes = [];
        window.pictures = 0;
        (async function look() {
            requestAnimationFrame(look);
            const now = Date.now(), pixels = await readPixels();
            if (isWhite !== (isWhite = pixels[0] > 127)) changes.push(now);
            const before = text;
            text = pixels.slice(pixels.length / 2);
            if (text.some((value, i) => value !== before[i])) ++pictures;
        })();
        return true;
    })())");
}

// The median time from a change on the screen to the first picture with it in the browser, in milliseconds.
double measureDelay(const Browser& browser, Signal& signal) {
    browser.waitFor("(changes.length = 1, true)");
    std::vector<double> times;
    for (int i = 1; i <= 30; ++i) {
        const auto now = std::chrono::system_clock::now().time_since_epoch();
        signal.change();
        const auto seen = browser.waitFor("changes[" + std::to_string(i) + "]");
        times.push_back(std::stod(seen) - std::chrono::duration<double, std::milli>(now).count());
        std::this_thread::sleep_for(100ms + i * 7ms);
    }
    std::sort(times.begin(), times.end());
    return times[times.size() / 2];
}

// `received` is a JavaScript expression for the number of received bytes. `unseen` is the processor time of
// the screen without a viewer.
Figures measure(const Browser& browser, Signal& signal, const std::string& picture,
                const std::string& received, double unseen) {
    browser.waitFor("document.querySelector('" + picture + "')." +
                    (picture.find("video") != std::string::npos ? "videoWidth" : "width") + " === 1920");
    watchPictures(browser, picture);
    // Both programs first measure the speed of the line.
    std::this_thread::sleep_for(5s);
    const auto count = [&](const std::string& what) { return std::stod(browser.waitFor(what)); };
    const auto start = std::chrono::steady_clock::now();
    const double bytesBefore = count(received), picturesBefore = count("pictures");
    const double processor = corePercent() - unseen;
    const double bytes = count(received) - bytesBefore, pictures = count("pictures") - picturesBefore;
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    return {processor * 10 * time.count() / pictures, pictures / time.count(), bytes / 1000 / time.count(),
            measureDelay(browser, signal)};
}

Figures measureClient(const ScreenPage& page, Signal& signal, double unseen) {
    page.browser().waitFor(R"((import('/page/screen.js').then(({media}) => setInterval(async () => {
        for (const part of (await media.connection.getStats()).values()) {
            if (part.type === 'transport') window.received = part.bytesReceived;
        }
    }, 50)), true))");
    return measure(page.browser(), signal, "#screen video", "window.received", unseen);
}

Figures measureVnc(const Browser& browser, Signal& signal, double unseen) {
    const ServerProcess server(
        "setpriv --pdeathsig TERM x11vnc -norc -quiet -localhost -nopw -forever -rfbport PORT");
    const ServerProcess website(
        "setpriv --pdeathsig TERM websockify --web /usr/share/novnc "
        "127.0.0.1:PORT 127.0.0.1:" +
        std::to_string(server.port()));
    browser.open("http://127.0.0.1:" + std::to_string(website.port()) + "/vnc.html");
    browser.waitFor(
        R"((window.received = 0, window.WebSocket = new Proxy(WebSocket, {construct(kind, values) {
        const socket = new kind(...values);
        socket.addEventListener('message', ({data}) => window.received += data.byteLength);
        return socket;
    }})))");
    // Clicks by script, since the logo may still cover the button.
    browser.waitFor("(document.querySelector('#noVNC_connect_button').click(), true)");
    const auto figures = measure(browser, signal, "#noVNC_container canvas", "window.received", unseen);
    browser.open("about:blank");
    return figures;
}

// Text that scrolls over the whole screen, or a film and a terminal in front of a page.
void movingScreen(benchmark::State& state) {
    for (const auto* const file : {"/usr/bin/x11vnc", "/usr/bin/websockify", "/usr/share/novnc/vnc.html"}) {
        if (access(file, R_OK) == 0) continue;
        state.SkipWithError("apt-get install --no-install-recommends x11vnc novnc websockify");
        return;
    }
    const ScreenSession session("1920x1080");
    const bool isFilm = state.range(0) != 0;
    std::optional<Terminal> behind;
    std::optional<Film> film;
    if (isFilm) {
        behind.emplace("318x83+0+0",
                       "paste -d \" \" - - - < /usr/share/common-licenses/GPL-3 | head -82; sleep 1000");
        std::this_thread::sleep_for(1s);
        film.emplace(Film::Place{640, 360, 640, 360}, Landscape::filmLength, Landscape());
    }
    const ScrollingText text(isFilm ? "100x24+0+0" : "318x83+0+0");
    Signal signal;
    for (auto _ : state) {
        std::this_thread::sleep_for(3s);
        const double unseen = corePercent();
        const ScreenPage page(session.backend);
        const auto client = measureClient(page, signal, unseen),
                   vnc = measureVnc(page.browser(), signal, unseen);
        state.counters["ms_of_processor"] = client.milliseconds;
        state.counters["vnc_ms_of_processor"] = vnc.milliseconds;
        state.counters["pictures_per_second"] = client.pictures;
        state.counters["vnc_pictures_per_second"] = vnc.pictures;
        state.counters["kilobytes"] = client.kilobytes;
        state.counters["vnc_kilobytes"] = vnc.kilobytes;
        state.counters["delay_ms"] = client.delay;
        state.counters["vnc_delay_ms"] = vnc.delay;
    }
}
BENCHMARK(movingScreen)->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
