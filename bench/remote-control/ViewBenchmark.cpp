// Measures the customer's picture, with real processes, a screen of 1920 x 1080 and a real browser. Other
// load on the computer changes the times, so compare within one run.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <thread>
#include <vector>

#include "ProcessFigures.h"
#include "ScrollingText.h"
#include "support/Activity.h"
#include "support/Built.h"
#include "support/ScreenSession.h"

using namespace std::chrono_literals;

namespace {

constexpr auto screenSize = "1920x1080";

double evaluate(const ScreenPage& page, const std::string& expression) {
    return std::stod(page.browser().waitFor(expression));
}

// The number of frames that the browser has received.
double framesSoFar(const ScreenPage& page) {
    page.browser().waitFor(R"((window.received = 0, import('/page/screen.js').then(async ({media}) => {
        for (const part of (await media.connection.getStats()).values()) {
            if (part.type === 'inbound-rtp') window.received = part.framesReceived;
        }
    }), true))");
    return evaluate(page, "window.received");
}

void waitForPicture(const ScreenPage& page) {
    page.browser().waitFor("document.querySelector('#screen video').videoWidth === 1920");
}

double bareMillisecondsPerFrame() {
    double result = 0;
    std::FILE* const output = popen((built("bench/BareEncoder") + " 5").c_str(), "r");
    if (std::fscanf(output, "%lf", &result) != 1) result = 0;
    pclose(output);
    return result;
}

// The processor time of all the client's processes for a frame, compared with a bare loop that copies and
// encodes the screen.
void scrollingText(benchmark::State& state) {
    const ScreenSession session(screenSize);
    const ScreenPage page(session.backend);
    waitForPicture(page);
    const ScrollingText text;
    std::this_thread::sleep_for(3s);
    for (auto _ : state) {
        const double before = framesSoFar(page);
        const auto activity = watchActivity(10s);
        const double shown = framesSoFar(page) - before;
        const double whole = activity.total().corePercent * 10 * 10 / shown,
                     bare = bareMillisecondsPerFrame();
        state.counters["frames/s"] = shown / 10;
        state.counters["ms/frame"] = whole;
        state.counters["bare ms/frame"] = bare;
        state.counters["times bare"] = whole / bare;
    }
}
BENCHMARK(scrollingText)->Iterations(1)->Unit(benchmark::kSecond);

// A text cursor that blinks in front of a page, with two changes a second.
void blinkingCursor(benchmark::State& state) {
    const ScreenSession session(screenSize);
    const ScreenPage page(session.backend);
    waitForPicture(page);
    const Terminal text("318x83+0+0",
                        "paste -d \" \" - - - < /usr/share/common-licenses/GPL-3 | head -80; "
                        "while :; do printf \"_\\b\"; sleep 0.5; printf \" \\b\"; sleep 0.5; done");
    std::this_thread::sleep_for(10s);
    for (auto _ : state) {
        const double before = framesSoFar(page);
        const double corePercent = watchActivity(10s).total().corePercent;
        state.counters["pictures/s"] = (framesSoFar(page) - before) / 10;
        state.counters["core_percent"] = corePercent;
    }
}
BENCHMARK(blinkingCursor)->Iterations(1)->Unit(benchmark::kSecond);

// The time from a change on the screen until it is visible in the browser, as the page measures it.
void delay(benchmark::State& state) {
    const ScreenSession session(screenSize);
    const ScreenPage page(session.backend);
    waitForPicture(page);
    std::this_thread::sleep_for(5s);
    for (auto _ : state) {
        std::vector<double> times;
        for (int i = 0; i < 30; ++i) {
            constexpr auto button = "[...document.querySelectorAll('#screen button')][0]";
            page.browser().waitFor(std::string("(") + button + ".innerText = '', " + button +
                                   ".click(), true)");
            times.push_back(evaluate(page, std::string("parseInt(") + button + ".innerText)"));
            std::this_thread::sleep_for(100ms + i * 7ms);
        }
        std::sort(times.begin(), times.end());
        state.counters["median ms"] = times[times.size() / 2];
        state.counters["90% ms"] = times[times.size() * 9 / 10];
    }
}
BENCHMARK(delay)->Iterations(1)->Unit(benchmark::kSecond);

// The wake-ups of the main process in a second while the screen does not change. The media program is left
// out, since its library has timers.
void stillScreen(benchmark::State& state) {
    const ScreenSession session(screenSize);
    const auto wakeUps = [] { return watchActivity(15s).total("VeyradeskService").wakeUps; };
    const ScreenPage page(session.backend);
    for (auto _ : state) {
        waitForPicture(page);
        std::this_thread::sleep_for(10s);
        state.counters["watched"] = wakeUps();
        page.browser().open("about:blank");
        std::this_thread::sleep_for(5s);
        state.counters["not watched"] = wakeUps();
    }
}
BENCHMARK(stillScreen)->Iterations(1)->Unit(benchmark::kSecond);

// Measures what 200 reloads of the page leave behind, compared with the first ten.
void reloads(benchmark::State& state) {
    const ScreenSession session("800x600");
    const ScreenPage page(session.backend);
    const auto usage = [&](const char* program) {
        return belongingsOf(session.client.waitForProcess(program));
    };
    // For the client, a reload is a new offer.
    const auto reload = [&](int times) {
        for (int i = 0; i < times; ++i) {
            page.browser().waitFor(
                R"((window.isConnected = false, import('/page/screen.js').then(async ({media}) => {
                await media.offer();
                while (media.connection.connectionState !== 'connected') await new Promise(requestAnimationFrame);
                window.isConnected = true;
            }), true))");
            page.browser().waitFor("window.isConnected");
        }
    };
    for (auto _ : state) {
        reload(10);
        const auto before = std::vector{usage("VeyradeskService.exe"), usage("ZizovIzovevIdi.exe")};
        reload(200);
        const auto after = std::vector{usage("VeyradeskService.exe"), usage("ZizovIzovevIdi.exe")};
        for (const std::size_t program : {0, 1}) {
            const std::string name = program == 0 ? "main " : "media ";
            state.counters[name + "MB more"] = after[program].megabytes - before[program].megabytes;
            state.counters[name + "threads more"] = after[program].threads - before[program].threads;
            state.counters[name + "files more"] = after[program].files - before[program].files;
        }
    }
}
BENCHMARK(reloads)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
